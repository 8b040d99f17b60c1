<?xml version="1.0" encoding="UTF-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="../../widget1/ressources/transformer.xsl"/>
<xsl:template name="lignes">
<ul>
<xsl:for-each select="ROW[position() &lt;= /ROOT/NB_ELEMENTS]"><li>
<xsl:for-each select="COLUMN"><xsl:apply-templates select="."/> <xsl:text> </xsl:text></xsl:for-each>
</li></xsl:for-each>
</ul>
</xsl:template>
</xsl:stylesheet>
