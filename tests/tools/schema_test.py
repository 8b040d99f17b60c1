"""The schema generator refuses mistakes with their place, and rewrites only what changes."""

import os
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

GENERATOR = Path(__file__).parents[2] / "tools/schema/generate.py"
HEAD = "record F_A\n    Code string(4)\n"


class GeneratorTest(unittest.TestCase):
    def setUp(self):
        self.folder = Path(self.enterContext(tempfile.TemporaryDirectory()))

    def generate(self, text):
        (self.folder / "a.schema").write_text(text)
        return subprocess.run([sys.executable, "-B", GENERATOR, ".", "out", "a.schema"],
                              cwd=self.folder, capture_output=True, text=True, check=False)

    def test_mistakes_are_refused_with_their_line(self):
        for text, message in [
            ("record F_A(6)\n    Code string(4)", "1: the size of F_A is 5, not 6"),
            (HEAD + "    4 Date date", "3: the offset of Date is 5, not 4"),
            (HEAD + "    Date day", "3: unknown type day"),
            (HEAD + "    CODE byte", "1: two fields are named CODE"),
            (HEAD + "    reserved", "1: the size of F_A must be stated"),
            (HEAD + "    index 1 unique Nom", "3: F_A has no field Nom"),
            (HEAD + "    index 2 unique Code", "3: index 1 is expected"),
            (HEAD + "    N int16[2]\n    numbering A\n        1-3 N[*]", "5: N[2] is outside"),
            (HEAD + "    numbering A\n        1 Code; 1 Code", "4: number 1 is not free"),
            (HEAD + "    refers F_B delete Code", "3: unknown record F_B"),
            (HEAD + "    refers F_A drop Code", "3: a record, then one of delete, empty"),
            (HEAD + "    refers F_A delete Nom", "3: F_A has no field Nom"),
            (HEAD + "    file 3\nrecord F_B\n    X byte\n    file 3", "4: file 3 is already F_A"),
            ("type T\n    Self T", "2: T contains itself"),
        ]:
            with self.subTest(message):
                result = self.generate(text)
                self.assertEqual(result.returncode, 1)
                self.assertIn("a.schema:" + message, result.stderr)

    def test_only_the_header_that_changes_is_rewritten(self):
        self.generate(HEAD + "record F_B\n    X byte\nrecord F_C\n    X byte")
        output = self.folder / "out"
        for path in output.iterdir():
            os.utime(path, (0, 0))

        titled = HEAD.replace("string(4)", 'string(4) "Code"')
        self.generate(titled + "record F_B\n    X int16")

        rewritten = {path.name: path.stat().st_mtime != 0 for path in output.glob("*.h")}
        self.assertEqual(rewritten, {"F_A.h": False, "F_B.h": True})


if __name__ == "__main__":
    unittest.main()
