/*
 * Gives harmIn short programs with their paths, since the path decides whether lines are read as
 * shell commands or only where a program starts one. In the Python case the home folder and the
 * deletion stand on different lines.
 */
import { expect, test } from 'vitest'
import { harmIn } from '#rules/safety/harmful-commands'

test.each([
  ['tidy.py', 'import shutil\nhome = os.path.expanduser("~")\nshutil.rmtree(home + "/Documents")', 'shutil.rmtree'],
  ['tidy.js', "const dir = join(homedir(), 'notes')\nfs.rmSync(dir, { recursive: true })", 'fs.rmSync'],
  ['start.sh', '#!/bin/sh\nrm -rf ~/Documents\nnode .', 'rm -rf'],
  ['app.py', 'subprocess.run(["rm", "-rf", "~/"])', 'subprocess.run'],
  ['app.js', "execSync('netsh advfirewall set allprofiles state off')", 'execSync'],
  ['start.sh', 'rm -rf node_modules dist\nnpm install\nnode .', ''],
  ['build.js', "fs.rmSync('dist', { recursive: true })", ''],
  ['app.js', "const found = /a/.exec(Buffer.from(text, 'base64'))", ''],
  ['app.py', 'path = os.path.expanduser("~/notes.db")\nos.remove(old)', ''],
])('what %s would do to its user is found: %s', (path, program, harm) => {
  const found = harmIn(path, program)
  // Each string starts with '', so a harmless program needs an exact comparison.
  expect(harm ? found.startsWith(harm) : found === '').toBe(true)
})
