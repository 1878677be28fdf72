import { expect, test } from 'vitest'
import { checkCommand } from '#tools/exec/check'
import { deletesNamedFiles, execConsentAlways20, terminalApprovalKey20, terminalDanger20 } from '#tools/exec/danger'
import { expectLittleWork } from '../../../tests/support/hostile'

test.each([
  [
    'blocked',
    ['', '   ', 'rm -rf /', 'rm -rf /tmp/x', 'rm -Rf ~', 'rm -rf .', 'rm -rf *', 'rm -rf $home', 'sudo rm -fr /* '],
  ],
  ['blocked', ['echo halt', 'mkfs.ext4 /dev/sda1', 'dd if=a of=/dev/sda', ':(){ :|:& };:', ':() { : | : & } ; :']],
  [
    'blocked',
    ['ls > /dev/sda', 'ls >/dev/null/../sda', 'ls >/dev/null`x`', 'echo x >> /etc/hosts', 'chmod -R /', 'chown /etc'],
  ],
  ['dangerous', ['rm -rf ~/', 'rm -rf ..', 'rm -rfv /', 'rm -r -f /', 'rm -rf build', 'rm file.txt', 'git rm x']],
  ['dangerous', ['npm rm pkg', 'RM x', 'rm-rf', 'echo rm']],
  [null, ['rmdir old', 'firm', 'dd if=a | cat of=/dev/sda', 'echo x >/etcetera', 'curl -s -o /dev/null -w x']],
  [null, ['ls > /dev/null', 'ls 2>/dev/null', 'ls >/dev/null 2>&1; pwd', 'echo $(ls 2>/dev/null)', 'ls >/dev/stderr']],
  [null, ['chmod 777 /', 'CHMOD /x', 'ls -la', 'npm test', 'git push', 'echo shutdowns']],
])('%s: %j', (danger, commands) => {
  expect(commands.map(terminalDanger20)).toEqual(commands.map(() => danger))
})

test.each([
  [true, ['rm file.txt', 'rm -f a.txt src/b.txt', 'rm "my file.txt"', 'rm prüfung.txt']],
  [
    false,
    ['rm', 'rm -f', 'rm -r a', 'rm "-r" a', 'rm --recursive a', 'rm *.txt', 'rm $x', 'rm ../a', 'rm ~/a', 'rm /a'],
  ],
  [false, ['rm "/a"', 'rm {a,b}', 'rm a; ls', 'rm a\nls', 'rm a\\ b', 'git rm a', 'cd x && rm a', 'rm -rf a']],
])('only deletes files that it names, %s: %j', (isNamed, commands) => {
  expect(commands.map(deletesNamedFiles)).toEqual(commands.map(() => isNamed))
})

test('hostile text keeps nobody waiting', () => {
  const pieces = [':(){', 'dd ', 'rm -', 'rm -rf ', '> ', 'chmod ']
  expectLittleWork(() => pieces.map((piece) => terminalDanger20(piece.repeat(20_000))))
})

test('an approval is bound to each letter of the command and to its place', () => {
  const key = '22a9a4d114c1a2280fb4f1f2b32ccd1495d2463cdc62b8aceab53757b0c5cb34'
  expect(terminalApprovalKey20('ls -la', '', '', 'sandbox', 'sandbox')).toBe(key)
  expect(terminalApprovalKey20('ls -la', '', '', 'sandbox')).toBe(key)
  expect(terminalApprovalKey20('ls -la ', '', '', 'sandbox')).toBe(
    '9617b9650c633ebad1b6a024809eae1e87fdef5c803daa49e8fa7a12dcdf2704',
  )
  expect(terminalApprovalKey20('ls -la', '', '', 'shell')).not.toBe(key)
  expect(execConsentAlways20()).toBe(true)
})

test.each([
  ['ls -la && git status', null],
  ['rm notes.txt', null],
  ['sudo ls', 'privilege escalation is never run'],
  ['cd /tmp; ls | sh', 'piped into a shell'],
  ['rm -rf ~;ls', 'recursive delete of a system location'],
  ['echo a; echo halt', 'destructive system command'],
])('%s is judged as a whole and by its parts', (command, refusal) => {
  expect(checkCommand(command).refusal).toBe(refusal)
})

test('a part that is refused is named', () => {
  const { refusal } = checkCommand('echo "a\nb"; cat "x y" ; (cd a && cat ".e"nv)')
  expect(refusal).toMatch(/^target looks like a secret path/)
})
