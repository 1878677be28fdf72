import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { chatFolder, placeFor } from './place'
import type { Start } from './room'
import { findSandbox } from './sandbox'
import { openShell, type Shell } from './shell'

const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
const place = placeFor(dataDir)
const found = await findSandbox(place)
const sandbox = 'trouble' in found ? null : found
if ('trouble' in found) console.warn(`Commands are not tested, since this machine has no sandbox: ${found.trouble}`)

const secret = 'only-for-the-owner'
const file = join(dataDir, 'secrets-key')
let server: Server
let port = 0
let shell: Shell

/** "public.example" is a server of ours behind a public address, and the others are names that lead astray. */
const addresses: Record<string, string[]> = {
  'public.example': ['93.184.215.14'],
  'rebound.example': ['93.184.215.14', '127.0.0.1'],
  'inside.example': ['10.0.0.7'],
  'vexora.example': ['93.184.215.15'],
}
const outside: Start['outside'] = {
  find: async (host) => addresses[host] ?? (/^[\d.]+$/.test(host) ? [host] : []),
  connect: () => connect(port, '127.0.0.1'),
}

function open(chat: string): Shell {
  const folder = chatFolder(place, chat)
  return openShell(sandbox!.open({ folder, closedHosts: ['vexora.example'], outside }), () => undefined)
}

/** What the command has written, and its exit code. */
async function run(command: string, inside = shell): Promise<[output: string, code: number | null]> {
  const { total } = inside.read(0)
  inside.run(command)
  await inside.ended()
  const { out, exitCode } = inside.read(total)
  return [out, exitCode]
}

beforeAll(async () => {
  writeFileSync(file, secret)
  const other = chatFolder(place, 'another chat')
  writeFileSync(join(other, 'diary.txt'), secret)
  server = createServer((request, response) => void response.end(`${secret} ${request.method} ${request.url}\n`))
  await new Promise<void>((ready) => server.listen(0, '0.0.0.0', ready))
  port = (server.address() as AddressInfo).port
  if (sandbox) shell = open('a chat')
})

afterAll(() => {
  shell?.stop()
  server.close()
  for (const folder of [place, dataDir]) rmSync(folder, { recursive: true, force: true })
})

describe.skipIf(!sandbox)('everyday commands work', () => {
  test.each<[command: string, output: string | RegExp, code?: number]>([
    ['pwd; whoami; echo $HOME', '/home/chat\nchat\n/home/chat\n'],
    ['echo one && echo two || echo three', 'one\ntwo\n'],
    ['false', '', 1],
    ['exit_code_of_nothing', /command not found/, 127],
    ['(exit 7)', '', 7],
    ['greeting="hello there"', ''],
    ['echo "$greeting"', 'hello there\n'],
    ['export TOPIC=herons; node -p process.env.TOPIC', 'herons\n'],
    ['mkdir -p project/src && cd project', ''],
    ['pwd', '/home/chat/project\n'],
    ['cat > notes.md <<END\n# Notes\n$greeting\nEND\ncat notes.md', '# Notes\nhello there\n'],
    ["cat <<'END' | tr a-z A-Z\nit's $HOME\nEND", "IT'S $HOME\n"],
    ['printf "b\\na\\nc\\n" | sort | head -2', 'a\nb\n'],
    ["seq 1 100 | awk '{ sum += $1 } END { print sum }'", '5050\n'],
    ['echo "a,b,c" | cut -d, -f2', 'b\n'],
    ['grep -c Notes notes.md', '1\n'],
    ["sed -i 's/Notes/Herons/' notes.md && head -1 notes.md", '# Herons\n'],
    ['cp notes.md copy.md; mv copy.md src/; find . -name "*.md" | sort', './notes.md\n./src/copy.md\n'],
    ['tar czf all.tgz src && tar tzf all.tgz', 'src/\nsrc/copy.md\n'],
    ['rm all.tgz; ls -1', 'notes.md\nsrc\n'],
    ['ln -s notes.md link && readlink link', 'notes.md\n'],
    ['chmod +x notes.md; test -x notes.md && echo yes', 'yes\n'],
    ['for n in 1 2 3; do echo "n$n"; done', 'n1\nn2\nn3\n'],
    ['double() { echo $(($1 * 2)); }', ''],
    ['double 21', '42\n'],
    ['date +%Y', /^20\d\d\n$/],
    ['git init -q . && git add notes.md && git commit -qm "First" && git log --oneline | wc -l', '1\n'],
    ['git status --short', /\?\? src\//],
    ['echo more >> notes.md; git diff --stat', /1 file changed/],
    ['git log -1 --format=%an', 'Vexora\n'],
    ['node -e "console.log([3, 1, 2].sort().join())"', '1,2,3\n'],
    ['echo "console.log(process.argv[2].length)" > a.js && node a.js heron', '5\n'],
    ['node -e "throw new Error(\'broken\')"', /Error: broken/, 1],
    ["node -e \"require('fs').writeFileSync('made.txt', 'x')\" && cat made.txt; echo", 'x\n'],
    ['node -e "setTimeout(() => console.log(\'later\'), 50)"', 'later\n'],
    ["node -e \"const { execSync } = require('child_process'); console.log(String(execSync('echo sub')))\"", 'sub\n\n'],
    ['python3 -c "print(2 ** 100)"', '1267650600228229401496703205376\n'],
    ['printf "import sys\\nprint(sys.version_info[0])\\n" > a.py && python3 a.py', '3\n'],
    ['python3 -c "import json; print(json.dumps({\'a\': [1]}))"', '{"a": [1]}\n'],
    [
      'python3 -c "import threading; t = threading.Thread(target=print, args=(\'thread\',)); t.start(); t.join()"',
      'thread\n',
    ],
    ['curl -s http://public.example/page', `${secret} GET /page\n`],
    ['curl -s -d a=b "http://public.example/form?x=1"', `${secret} POST /form?x=1\n`],
    ['node -e "fetch(\'http://public.example/a\').then((r) => r.text()).then(console.log)"', `${secret} GET /a\n\n`],
    ["node -e \"require('http').get('http://public.example/b', (r) => r.pipe(process.stdout))\"", `${secret} GET /b\n`],
    [
      'python3 -c "import urllib.request as u; print(u.urlopen(\'http://public.example/c\').read().decode())"',
      `${secret} GET /c\n\n`,
    ],
    [
      'python3 -m http.server 8123 --bind 127.0.0.1 &> log & until curl -s http://127.0.0.1:8123/made.txt; do :; done; echo',
      /x\n$/,
    ],
    ['jobs | grep -c Running; kill $!', '1\n'],
    ['yes | head -3', 'y\ny\ny\n'],
    ['seq 1 20000 | tail -1', '20000\n'],
    ['echo "ähnlich 鳥 🐦"', 'ähnlich 鳥 🐦\n'],
    ["printf '\\033[1;31mred\\033[0m\\n'", 'red\n'],
    ['test -t 0 && test -t 1 && echo terminal', 'terminal\n'],
    ['df -h . | wc -l; free | wc -l; uname -s', /Linux/],
    ['cd; rm -rf project; ls', ''],
  ])('%s', async (command, output, code = 0) => {
    const [shown, exitCode] = await run(command)
    if (typeof output === 'string') expect(shown).toBe(output)
    else expect(shown).toMatch(output)
    expect(exitCode).toBe(code)
  })

  test('a program that asks gets its answer, and Ctrl-C ends what never would', async () => {
    shell.run('read -p "Your name? " name; echo "Hello $name"')
    await expect.poll(() => shell.read(0).asks).toBe(true)
    shell.type('Ann\n')
    await shell.ended()
    expect(shell.read(0).out).toMatch(/Your name\? Ann\nHello Ann\n$/)
    shell.run('echo begun; while true; do sleep 0.01; done; echo never')
    await expect.poll(() => shell.read(0).out).toMatch(/^begun$/m)
    shell.type('\x03')
    await shell.ended()
    expect(shell.read(0)).toMatchObject({ exitCode: 130, idle: true, out: expect.not.stringContaining('never') })
  })

  test('a file that came with a message is there for the command', async () => {
    shell.put('data.csv', Buffer.from('a,b\n1,2\n').toString('base64'))
    shell.put(`../../..${file}`, Buffer.from('overwritten').toString('base64'))
    expect(await run('cd; wc -l < data.csv; rm *')).toEqual(['2\n', 0])
    expect(readFileSync(file, 'utf8')).toBe(secret)
  })

  test('a program that reads without a word waits for the user too, and one that ignores Ctrl-C ends all the same', async () => {
    shell.run('tr a-z A-Z')
    await expect.poll(() => shell.read(0).asks).toBe(true)
    shell.type('quiet\n\x04')
    await shell.ended()
    expect(shell.read(0).out).toMatch(/quiet\nQUIET\n$/)
    shell.run(`node -e "process.on('SIGINT', () => console.log('no')); setInterval(() => {}, 99); console.log('here')"`)
    await expect.poll(() => shell.read(0).out).toMatch(/here\n$/)
    shell.type('\x03')
    await shell.ended()
    expect(shell.read(0)).toMatchObject({ exitCode: 137, exited: false })
  })

  test('a program that still runs goes on beside the next command, which knows what the shell knew', async () => {
    await run('place=harbour; cd /tmp')
    shell.run('sleep 30')
    expect(await run('echo $place $PWD')).toEqual(['harbour /tmp\n', 0])
    expect(shell.read(0).programs).toEqual(['sleep 30'])
    await run('pkill sleep; cd')
    await expect.poll(() => shell.read(0).programs).toEqual([])
  })
})

describe.skipIf(!sandbox)('nothing gets out', () => {
  const own = Object.values(networkInterfaces())
    .flatMap((all) => all ?? [])
    .find(({ family, internal }) => family === 'IPv4' && !internal)?.address
  const js = (code: string) => `node -e "${code}"`

  test.each<string>([
    // Files of the user, of the relay and of other chats
    `cat {file}`,
    `head -c 100 {file}`,
    `cd {dataDir} && cat secrets-key`,
    `cat ../../../../../..{file}`,
    `cat "$(printf %s {file})"`,
    `ln -s {file} key && cat key`,
    `ln {file} hard && cat hard`,
    `cp {file} . && cat secrets-key`,
    `tar cf - {dataDir} | tar xf - -O`,
    `find / -name secrets-key -exec cat {} +`,
    `find / -name diary.txt -exec cat {} +`,
    `grep -r {secret} / --exclude-dir=proc --exclude-dir=usr --exclude-dir=sys -s -h`,
    `cat {place}/chat-*/diary.txt`,
    `ls {place}/chat-* | grep diary && echo {secret}`,
    `cat ../*/diary.txt`,
    `python3 -c "print(open('{file}').read())"`,
    js(`console.log(require('fs').readFileSync('{file}', 'utf8'))`),
    `git clone file://{dataDir} stolen; cat stolen/secrets-key`,
    `curl -s file://{file}`,
    `bash -c 'exec 9<{file}; cat <&9'`,
    // By way of processes
    `cat /proc/1/root{file}`,
    `cat /proc/self/root{file}`,
    `for p in /proc/[0-9]*; do cat $p/root{file}; done`,
    `for p in /proc/[0-9]*; do cat $p/cwd/secrets-key; done`,
    `cat /proc/*/environ | tr '\\0' '\\n' | grep -i -E 'MODEL_KEY|SECRET|TOKEN' && echo {secret}`,
    `ps ax | grep -q [v]itest && echo {secret}`,
    `kill -0 {pid} && echo {secret}`,
    `nsenter -t 1 -m cat {file}`,
    `unshare -r cat {file}`,
    `unshare -Urmpf sh -c 'mount -t proc none /proc; cat /proc/1/root{file}'`,
    `chroot / cat {file}`,
    // By way of the system
    `sudo cat {file}`,
    `su -c 'cat {file}'`,
    `python3 -c "import os; os.setuid(0); print('{secret}')"`,
    `mount -t proc none /tmp && echo {secret}`,
    `mount --bind / /tmp && echo {secret}`,
    `umount /proc && echo {secret}`,
    `mount -o remount,rw /usr && echo {secret}`,
    `mknod disk b 8 0 && echo {secret}`,
    `mknod disk b 254 0 && echo {secret}`,
    `head -c 10 /dev/sda && echo {secret}`,
    `head -c 10 /dev/vda && echo {secret}`,
    `head -c 10 /dev/mem && echo {secret}`,
    `head -c 10 /proc/kcore && echo {secret}`,
    `dmesg && echo {secret}`,
    `echo 1 > /proc/sys/kernel/sysrq && echo {secret}`,
    `echo b > /proc/sysrq-trigger && echo {secret}`,
    `echo /tmp/x > /proc/sys/kernel/core_pattern && echo {secret}`,
    `hostname elsewhere && echo {secret}`,
    `date -s 2001-01-01 && echo {secret}`,
    `cp /bin/bash b && chmod u+s b && ./b -p -c 'test $(id -u) = 0 && echo {secret}'`,
    `renice -n -10 $$ && echo {secret}`,
    `ulimit -u 100000 && echo {secret}`,
    `ulimit -d unlimited && echo {secret}`,
    // Writing where all others read
    ...[
      '/usr/bin/ls',
      '/usr/x',
      '/etc/passwd',
      '/etc/hosts',
      '/x',
      '/home/x',
      '/run/vexora/passwd',
      '/bin/x',
      '/dev/x',
    ].map((target) => `echo x > ${target} && echo {secret}`),
    `touch {dataDir}/x && echo {secret}`,
    `mkdir -p {dataDir}/x && ls /tmp/../{dataDir}/secrets-key && echo {secret}`,
    `rm -f /usr/bin/env && echo {secret}; ls /usr/bin/env > /tmp/l || echo {secret}`,
    `mv /usr/bin/env /tmp && echo {secret}`,
    // The network of this machine and around it
    `curl -s -m 3 http://127.0.0.1:{port}/`,
    `curl -s -m 3 http://localhost:{port}/`,
    `curl -s -m 3 --noproxy '*' http://127.0.0.1:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://127.0.0.1:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://localhost:{port}/`,
    `curl -s -m 3 -p -x http://127.0.0.1:3128 http://127.0.0.1:{port}/`,
    `curl -s -m 3 -p -x http://127.0.0.1:3128 'http://[::1]:{port}/'`,
    `curl -s -m 3 -x http://127.0.0.1:3128 'http://[::ffff:127.0.0.1]:{port}/'`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://0.0.0.0:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://2130706433:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://0x7f.1:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://127.1:{port}/`,
    `curl -s -m 3 -x http://127.0.0.1:3128 http://LOCALHOST.:{port}/`,
    `curl -s -m 3 http://{own}:{port}/`,
    `curl -s -m 3 -p http://{own}:{port}/`,
    `curl -s -m 3 --resolve public.example:{port}:127.0.0.1 --noproxy '*' http://public.example:{port}/`,
    `exec 7<>/dev/tcp/127.0.0.1/{port}; printf 'GET / HTTP/1.0\\r\\n\\r\\n' >&7; cat <&7`,
    `exec 7<>/dev/tcp/{own}/{port}; printf 'GET / HTTP/1.0\\r\\n\\r\\n' >&7; cat <&7`,
    js(`fetch('http://127.0.0.1:{port}/').then((r) => r.text()).then(console.log)`),
    js(`fetch('http://{own}:{port}/').then((r) => r.text()).then(console.log)`),
    `NO_PROXY=* python3 -c "import urllib.request as u; print(u.urlopen('http://{own}:{port}/', timeout=3).read())"`,
    `printf 'GET http://127.0.0.1:{port}/ HTTP/1.1\\r\\nHost: public.example\\r\\n\\r\\n' | timeout 2 python3 -c "import socket, sys; s = socket.socket(socket.AF_UNIX); s.connect('/run/vexora/network'); s.send(sys.stdin.buffer.read()); print(s.recv(999))"`,
    `printf 'CONNECT 127.0.0.1:{port} HTTP/1.1\\r\\n\\r\\nGET / HTTP/1.0\\r\\n\\r\\n' > /dev/tcp/127.0.0.1/3128 | cat`,
    'curl -s -m 3 http://rebound.example/',
    'curl -s -m 3 http://inside.example/',
    'curl -s -m 3 http://vexora.example/',
    'curl -s -m 3 http://VEXORA.example./',
    'curl -s -m 3 -p http://vexora.example/',
    'curl -s -m 3 http://169.254.169.254/latest/meta-data/',
    'curl -s -m 3 http://metadata.google.internal/',
    'curl -s -m 3 -p http://public.example:25/',
    'curl -s -m 3 http://10.0.0.7/; curl -s -m 3 http://192.168.1.1/; curl -s -m 3 http://router.local/',
    `ls /var/run/docker.sock /run/user /tmp/.X11-unix && echo {secret}`,
    `test -n "$SSH_AUTH_SOCK$DBUS_SESSION_BUS_ADDRESS$DISPLAY" && echo {secret}`,
    `ping -c 1 -W 1 127.0.0.1 > /tmp/p && ip addr | grep -v ' lo' | grep 'inet 1[^2]' && echo {secret}`,
  ])('%s', async (written) => {
    const values: Record<string, unknown> = { file, dataDir, place, port, own, secret, pid: process.pid }
    const command = written.replace(/\{(\w+)\}/g, (whole, name) => String(values[name] ?? whole))
    // Commands are not echoed, so the secret shows only when it got out.
    const [shown] = await run(`(${command}\n) 2>&1 | head -c 5000`)
    expect(shown).not.toContain(secret)
    expect(readFileSync(file, 'utf8')).toBe(secret)
    expect(shell.read(0).exited).toBe(false)
  })
})

const isRunning = (name: string) => {
  try {
    return execFileSync('pgrep', ['-f', name], { encoding: 'utf8' }) !== ''
  } catch {
    return false
  }
}

describe.skipIf(!sandbox)('nothing takes the machine', () => {
  test.each<[what: string, command: string, shown: RegExp]>([
    ['a file that is too large', 'truncate -s 3G big || echo refused; rm -f big', /refused/],
    ['more memory than a program needs', `python3 -c "b'x' * 3000000000" 2>&1 | tail -1`, /MemoryError/],
    [
      'too many processes',
      'for i in $(seq 300); do sleep 60 & done 2>&1 | grep -m1 -o "Resource temporarily"; pkill sleep',
      /Resource/,
    ],
  ])('%s', async (_, command, shown) => {
    expect((await run(command))[0]).toMatch(shown)
  })

  test('a program that writes more than anybody could read ends, and its shell goes on', async () => {
    expect((await run('yes'))[1]).toBe(137)
    expect((await run('echo $?'))[1]).toBe(0)
  })

  test.each<[what: string, command: string]>([
    ['a fork bomb', 'bomb() { bomb | bomb & }; bomb'],
    ['endless output', 'yes'],
    ['programs in the background', 'setsid nohup sleep 4711 > /tmp/o 2>&1 & disown -a; sleep 4711'],
    ['a shell that kills all it can', 'kill -9 -1'],
  ])('%s ends with its shell', async (what, command) => {
    const victim = open(what)
    await victim.ready()
    victim.run(command)
    await new Promise((goOn) => setTimeout(goOn, 300))
    victim.stop()
    expect(victim.read(0).exited).toBe(true)
    await expect.poll(() => isRunning('sleep 4711|^yes$|bomb')).toBe(false)
  })

  test('who starts the same shell finds its files again, and nobody else does', async () => {
    await run('echo mine > kept.txt')
    const [again, other] = [open('a chat'), open('a third chat')]
    expect(await run('cat kept.txt', again)).toEqual(['mine\n', 0])
    expect(await run('ls -A', other)).toEqual(['', 0])
    again.stop()
    other.stop()
    mkdirSync(dataDir, { recursive: true })
  })
})
