<?xml version="1.0" encoding="UTF-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:output method="html" encoding="UTF-8"/>
<xsl:template match="/ROOT">
<html><body style="color:#1F3A5F">
<table width="100%" cellpadding="3" bgcolor="#1F3A5F"><tr>
<td colspan="2"><a href="?M=102" style="color:white;text-decoration:none"><b><xsl:value-of select="TITLE"/></b></a></td></tr><tr>
<td><a href="?M=101" style="color:white">actualiser</a> <xsl:text> </xsl:text><a href="?M=100" style="color:white">régler</a></td>
<td align="right"><a href="?M=103" style="color:white">détacher</a></td>
</tr></table>
<xsl:choose>
<xsl:when test="NOCONNECT = 1"><p>Pour voir cet encadré, ouvrez une société installée sur un serveur.</p></xsl:when>
<xsl:when test="ERREUR = 1"><p>Les données n'ont pas pu être lues.</p></xsl:when>
<xsl:when test="not(ROW)"><p>Rien à signaler.</p></xsl:when>
<xsl:otherwise>
<xsl:call-template name="lignes"/>
<xsl:if test="count(ROW) &gt; NB_ELEMENTS"><p><a href="?M=102">… et <xsl:value-of select="count(ROW) - NB_ELEMENTS"/> de plus</a></p></xsl:if>
</xsl:otherwise>
</xsl:choose>
</body></html>
</xsl:template>
<xsl:template name="lignes">
<table width="100%" cellpadding="3">
<xsl:for-each select="ROW[position() &lt;= /ROOT/NB_ELEMENTS]"><tr>
<xsl:for-each select="COLUMN"><td>
<xsl:if test="translate(., '0123456789,&#160;', '') = ''"><xsl:attribute name="align">right</xsl:attribute></xsl:if>
<xsl:apply-templates select="."/></td></xsl:for-each>
</tr></xsl:for-each>
</table>
</xsl:template>
<xsl:template match="COLUMN"><xsl:value-of select="."/></xsl:template>
<xsl:template match="ROW[@CLE != '' and /ROOT/MSGITEM != 0]/COLUMN[1]"><a href="?M={/ROOT/MSGITEM}&amp;CLE={../@CLE}"><xsl:value-of select="."/></a></xsl:template>
</xsl:stylesheet>
