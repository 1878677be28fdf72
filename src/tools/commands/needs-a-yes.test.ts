/*
 * Pins how command text is judged before it may run: refused outright, run after a yes, or
 * neither, and whether a deletion touches only what it spells out. The tables map the function
 * over a list of commands and compare whole arrays, so one wrong verdict fails its row. The
 * approval key is checked against fixed hashes.
 */
import { expect, test } from 'vitest'
import {
  deletesNamedFiles,
  execConsentAlways20,
  terminalApprovalKey20,
  terminalDanger20,
} from '#tools/commands/needs-a-yes'
import { expectLittleWork } from '../../../tests/support/hostile'

test.each([
  [
    'blocked',
    ['', '   ', 'rm -rf /', 'rm -Rf ~', 'rm -rf .', 'rm -rf *', 'rm -rf $home', 'rm -rfv /', 'mkfs.ext4 /dev/sda1'],
  ],
  ['blocked', ['ls > /dev/sda', 'ls >/dev/null/../sda', 'ls >/dev/null`x`', 'echo x >> /etc/hosts', 'chmod 777 /']],
  [
    'dangerous',
    ['rm -rf build', 'rm file.txt', 'RM x', 'ls; rm a', 'echo $(rm a)', '/bin/rm a', 'find . -exec rm {} +'],
  ],
  [
    null,
    ['git rm x', 'npm rm pkg', 'rm-rf', 'echo rm', 'echo halt', 'ls >/dev/null 2>&1; pwd', 'rmdir old', 'npm test'],
  ],
])('%s: %j', (danger, commands) => {
  expect(commands.map(terminalDanger20)).toEqual(commands.map(() => danger))
})

// Quotes are resolved first: "my file.txt" becomes my_file.txt and counts as one name. A
// backslash, pattern or second command refuses the whole line, and ./ fails because a name needs a
// letter or digit.
test.each([
  [
    true,
    ['rm file.txt', 'rm -f a.txt src/b.txt', 'rm "my file.txt"', 'rm prüfung.txt', 'rm -rf build', 'rm --recursive a'],
  ],
  [false, ['rm', 'rm -f', 'rm -r', 'rm *.txt', 'rm $x', 'rm ../a', 'rm ~/a', 'rm /a', 'rm -r .', 'rm ./']],
  [false, ['rm "/a"', 'rm {a,b}', 'rm a; ls', 'rm a\nls', 'rm a\\ b', 'git rm a', 'cd x && rm a']],
])('only deletes files that it names, %s: %j', (isNamed, commands) => {
  expect(commands.map(deletesNamedFiles)).toEqual(commands.map(() => isNamed))
})

test('hostile text keeps nobody waiting', () => {
  const pieces = [':(){', 'dd ', 'rm -', 'rm -rf ', '> ', 'chmod ']
  // The longest input is 140,000 characters, 7 times 20,000, so a backtracking pattern would show
  // here.
  expectLittleWork(() => pieces.map((piece) => terminalDanger20(piece.repeat(20_000))))
})

test('an approval is bound to each letter of the command and to its place', () => {
  const key = '22a9a4d114c1a2280fb4f1f2b32ccd1495d2463cdc62b8aceab53757b0c5cb34'
  expect(terminalApprovalKey20('ls -la', '', '', 'sandbox', 'sandbox')).toBe(key)
  // An omitted env falls back to sandbox before hashing, hence the same key.
  expect(terminalApprovalKey20('ls -la', '', '', 'sandbox')).toBe(key)
  expect(terminalApprovalKey20('ls -la ', '', '', 'sandbox')).toBe(
    '9617b9650c633ebad1b6a024809eae1e87fdef5c803daa49e8fa7a12dcdf2704',
  )
  expect(terminalApprovalKey20('ls -la', '', '', 'shell')).not.toBe(key)
  expect(execConsentAlways20()).toBe(true)
})
