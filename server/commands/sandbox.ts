import { type SpawnOptions, spawn } from 'node:child_process'
import { chmodSync, copyFileSync, existsSync, realpathSync, writeFileSync } from 'node:fs'
import { release } from 'node:os'
import { dirname, join } from 'node:path'
import { messageOf } from '#rules/text'
import { authority, narrowWay } from '../outside/narrow-way'
import { wayOut } from '../outside/way-out'
import fetchThroughProxy from './fetch.js?raw'
import inside from './inside.js?raw'
import { isRoot, made, makeFolder, removeFolder, user } from './place'
import { manners, type Room, type Start } from './room'

/*
 * bubblewrap shows a command a system of its own: programs that can't be changed, an empty home, and no other process
 * but its own. There is no network in it but what `outside/way-out.ts` lets out.
 */

const home = '/home/chat'
const runs = '/run/vexora'

/** For each process, in KB: its own data, and the largest file. Beyond, it is a program that went wrong. */
const mostData = 2 * 1024 * 1024
const mostFile = 2 * 1024 * 1024
const mostProcesses = 256
/** Until the trial counts as failed. */
const patience = 10_000

/** What programs need to know of the system, and nothing that tells of its users. */
const configuration = [
  ...['alternatives', 'ca-certificates', 'ssl/certs', 'ssl/openssl.cnf', 'pki/tls', 'pki/ca-trust', 'ld.so.cache'],
  ...['localtime', 'mime.types', 'fonts', 'java', 'java-11-openjdk', 'java-17-openjdk', 'java-21-openjdk'],
]

/** The first that this machine can do is taken. Ubuntu 22.04 can't limit what lies in memory, so it lies on the disk. */
const onDisk = 'a folder on the disk'
const strengths = [
  [
    ...['--disable-userns', '--size', '268435456'],
    ...['--tmpfs', '/dev/shm', '--size', '536870912', '--tmpfs', '/tmp'],
  ],
  ['--bind', onDisk, '/tmp'],
] as const
type Strength = (typeof strengths)[number]

export interface Sandbox {
  open(start: Start): Room
}

/** What this machine has shown that it can do. Whoever opens a second server in this process doesn't try it again. */
let proven: Strength | undefined

/** Tries the real thing, since one that only seems to be there is worse than none. Otherwise says what is wrong. */
export async function findSandbox(place: string): Promise<Sandbox | { trouble: string }> {
  let trouble = ''
  for (const strength of proven ? [proven] : strengths) {
    const failure = proven ? null : await attempt(strength, place).catch(messageOf)
    if (failure === null) {
      proven = strength
      return { open: (start) => open(strength, place, start) }
    }
    trouble ||= failure
  }
  return { trouble }
}

async function attempt(strength: Strength, place: string): Promise<string | null> {
  const folder = makeFolder(place, 'trial')
  const command = ['sh', '-c', 'ls / >/dev/null && : | cat']
  const stdio: SpawnOptions['stdio'] = ['ignore', 'ignore', 'pipe', 'pipe']
  const trial = start(command, strength, { place, folder, own: ownFiles(folder) }, stdio)
  let said = ''
  trial.stderr?.on('data', (part) => {
    said += part
  })
  return new Promise<string | null>((done) => {
    const time = setTimeout(() => {
      trial.kill('SIGKILL')
      done('it does not start')
    }, patience)
    trial.on('close', () => clearTimeout(time))
    trial.on('error', (error: NodeJS.ErrnoException) => done(error.code === 'ENOENT' ? 'missing' : error.message))
    trial.on('close', (code) => done(code === 0 ? null : said.trim() || `bwrap ended with ${code}`))
  }).finally(() => removeFolder(folder))
}

function open(strength: Strength, place: string, { folder, cwd, env, closedHosts, reach, outside }: Start): Room {
  const own = ownFiles(makeFolder(place, 'run'))
  let hasReached = false
  const passes = () => {
    hasReached = true
  }
  const usual = { who: 'Commands', closedHosts, connections: 100, outside, passes }
  const way = reach ? narrowWay({ ...usual, reach }) : wayOut(usual)
  const socket = join(own, 'network')
  way.listen(socket, () => chmodSync(socket, 0o666))
  const order = { cwd: cwd || home, env, outside: `${runs}/network` }
  const command = [nodeIn(place).inside, '--input-type=module', '-e', inside]
  const isNarrow = reach !== undefined
  const child = start(command, strength, { place, folder, own, order, isNarrow }, ['pipe', 'pipe', 'pipe', 'pipe'])
  let first = 0
  child.stdio[3]?.on('data', (part) => {
    first ||= Number(/"child-pid": (\d+)/.exec(String(part))?.[1] ?? 0)
  })
  return {
    child,
    folder,
    first: () => first,
    hasReached: () => hasReached,
    end() {
      child.kill('SIGKILL')
      way.close()
      removeFolder(own)
    },
  }
}

interface Inside {
  place: string
  folder: string
  /** What only this sandbox has. */
  own: string
  order?: object
  /** Its requests are read on their way, by whom its programs have to trust then. */
  isNarrow?: boolean
}

function start(
  command: string[],
  strength: Strength,
  { place, folder, own, order, isNarrow = false }: Inside,
  stdio: SpawnOptions['stdio'],
) {
  const bind = (from: string, to = from) => (existsSync(from) ? ['--ro-bind', from, to] : [])
  const node = nodeIn(place)
  const flags = [
    ...['--unshare-user', '--unshare-all', '--die-with-parent', '--new-session', '--hostname', 'vexora'],
    ...['--info-fd', '3'],
    ...bind('/usr'),
    ...['bin', 'sbin', 'lib', 'lib32', 'lib64'].flatMap(systemFolder),
    ...bind(node.outside, node.inside),
    ...['--proc', '/proc', '--dev', '/dev'],
    ...strength.map((flag) => (flag === onDisk ? join(own, 'tmp') : flag)),
    ...configuration.flatMap((name) => bind(`/etc/${name}`)),
    ...(isNarrow ? trusting(own) : []),
    ...['passwd', 'group', 'hosts', 'nsswitch.conf'].flatMap((name) => [
      '--symlink',
      `${runs}/${name}`,
      `/etc/${name}`,
    ]),
    ...['--ro-bind', own, runs, '--bind', folder, home, '--chdir', home, '--remount-ro', '/dev', '--remount-ro', '/'],
    ...[
      '--clearenv',
      ...Object.entries({
        ...surroundings(node.inside),
        ...(isNarrow && trust),
        VEXORA_START: JSON.stringify(order),
      }).flatMap(setEnv),
    ],
  ]
  // Older systems count what the user runs outside as well.
  const processes = kernelCountsApart() ? `-u ${mostProcesses}` : ''
  const limits = `ulimit -c 0 -d ${mostData} -f ${mostFile} ${processes} && exec "$0" "$@"`
  return spawn('nice', ['-n', '5', 'bwrap', ...flags, '--', 'bash', '-c', limits, ...command], {
    stdio,
    ...user,
    cwd: '/',
    env: { PATH: process.env.PATH },
  })
}

/** Where systems keep whom they trust. */
const trusted = ['/etc/ssl/certs/ca-certificates.crt', '/etc/pki/tls/certs/ca-bundle.crt', '/etc/ssl/cert.pem']

function trusting(own: string): string[] {
  const file = join(own, 'authority.pem')
  writeFileSync(file, authority().pem, { mode: 0o644 })
  const places = trusted.flatMap((path) => (existsSync(path) ? realpathSync(path) : []))
  return [...new Set(places)]
    .filter((path) => configuration.some((name) => path.startsWith(`/etc/${name}/`)))
    .flatMap((path) => ['--ro-bind', file, path])
}

/** For programs that bring a list of their own. */
const trust = {
  ...Object.fromEntries(
    ['SSL_CERT_FILE', 'REQUESTS_CA_BUNDLE', 'NODE_EXTRA_CA_CERTS', 'CARGO_HTTP_CAINFO'].map((name) => [
      name,
      `${runs}/authority.pem`,
    ]),
  ),
  // It would send a list of all packages.
  npm_config_audit: 'false',
}

const proxy = 'http://127.0.0.1:3128'

function nodeKnowsProxies(): boolean {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  return major > 24 || (major === 24 && minor >= 5) || (major === 22 && minor >= 21)
}

const setEnv = ([name, value]: [string, string | undefined]) => (value ? ['--setenv', name, value] : [])

/** Links on most systems, folders of their own on some. */
function systemFolder(name: string): string[] {
  if (!existsSync(`/${name}`)) return []
  return existsSync(`/usr/${name}`) ? ['--symlink', `usr/${name}`, `/${name}`] : ['--ro-bind', `/${name}`, `/${name}`]
}

function kernelCountsApart(): boolean {
  const [major = 0, minor = 0] = release().split('.').map(Number)
  return major > 5 || (major === 5 && minor >= 14)
}

/** This very Node.js, wherever it lies. As root it is copied where the sandbox may read it. */
function nodeIn(place: string): { outside: string; inside: string } {
  const { execPath } = process
  if (execPath.startsWith('/usr/')) return { outside: '', inside: execPath }
  const copy = join(place, `node-${process.version}`)
  if (isRoot && !existsSync(copy)) copyFileSync(execPath, copy)
  return { outside: isRoot ? copy : execPath, inside: '/opt/node/bin/node' }
}

const ownConfiguration = () => {
  const { uid = process.getuid?.() ?? 1000, gid = process.getgid?.() ?? 1000 } = user
  return {
    passwd: `chat:x:${uid}:${gid}::${home}:/bin/bash\n`,
    group: `chat:x:${gid}:\n`,
    hosts: '127.0.0.1 localhost vexora\n::1 localhost\n',
    'nsswitch.conf': 'passwd: files\ngroup: files\nhosts: files\n',
    'fetch.mjs': fetchThroughProxy,
  }
}

function ownFiles(folder: string): string {
  made(join(folder, 'tmp'))
  for (const [name, text] of Object.entries(ownConfiguration()))
    writeFileSync(join(folder, name), text, { mode: 0o644 })
  return folder
}

function surroundings(node: string): Record<string, string | undefined> {
  return {
    HOME: home,
    USER: 'chat',
    SHELL: '/bin/bash',
    PATH: `${dirname(node)}:/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin:${home}/.local/bin`,
    LANG: 'C.UTF-8',
    TZ: process.env.TZ,
    ...manners,
    // What is installed for everybody can't be written, so it's installed for the chat.
    npm_config_prefix: `${home}/.local`,
    PIP_BREAK_SYSTEM_PACKAGES: '1',
    ...Object.fromEntries(['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY'].map((name) => [name, proxy])),
    no_proxy: 'localhost,127.0.0.1,::1',
    NO_PROXY: 'localhost,127.0.0.1,::1',
    ...(nodeKnowsProxies() ? { NODE_USE_ENV_PROXY: '1' } : { NODE_OPTIONS: `--import=${runs}/fetch.mjs` }),
    GIT_AUTHOR_NAME: 'Vexora',
    GIT_AUTHOR_EMAIL: 'vexora@localhost',
    GIT_COMMITTER_NAME: 'Vexora',
    GIT_COMMITTER_EMAIL: 'vexora@localhost',
  }
}
