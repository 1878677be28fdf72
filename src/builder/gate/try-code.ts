import { isTest, type Program, packagePath, programsOf, quoted, readPackage, testedBy } from '#builder/check/programs'
import type { BadFile } from '#builder/check/repair-pool'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { type GateShell, openGateShell, type Ran } from '#builder/gate/shell'
import { noteWork } from '#builder/job/activity'
import type { BuildJob, LaneResult } from '#builder/job/job-record'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

export interface CodeResult {
  lane: LaneResult
  /** What a model could mend. */
  bad: BadFile[]
}

const installMs = 5 * 60_000
const startMs = 20_000
const testMs = 80_000

/**
 * What is done before a program can start, by the first file that says so. Read from the project itself, never from a
 * model.
 */
export function deriveInstallBuild116({ files = {} }: BuildJob): {
  manifest: string
  install: string | null
  build: string | null
} | null {
  const has = (path: string) => Object.hasOwn(files, path)
  if (has('package.json')) {
    const about = readPackage(files['package.json']) ?? {}
    const build = textOf(recordOf(about.scripts).build).trim() ? 'npm run build' : null
    const needsNothing = Object.keys(about).length > 0 && packagesOf(about).length === 0
    const install = needsNothing ? null : has('package-lock.json') ? 'npm ci' : 'npm install'
    return install || build ? { manifest: 'package.json', install, build } : null
  }
  if (has('requirements.txt')) {
    const isNeeded = /^\s*[^#\s]/m.test(textOf(files['requirements.txt']))
    return isNeeded ? { manifest: 'requirements.txt', install: 'pip install -r requirements.txt', build: null } : null
  }
  if (has('pyproject.toml')) return { manifest: 'pyproject.toml', install: 'pip install .', build: null }
  return has('Makefile') ? { manifest: 'Makefile', install: null, build: 'make' } : null
}

const packagesOf = (about: Record<string, unknown>) =>
  ['dependencies', 'devDependencies'].flatMap((kind) => Object.keys(recordOf(about[kind])))

const waysOut = ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY', 'NODE_USE_ENV_PROXY', 'NODE_OPTIONS']

/** Without a way out: nobody has agreed to the mails or orders that a program may send. */
export function alone(command: string, seconds: number = 8): string {
  return `env ${waysOut.map((name) => `-u ${name}`).join(' ')} timeout ${seconds} ${command}`
}

/**
 * Installs what a program needs, starts it for some seconds and runs its tests, each with the command that its user is
 * told, in a sandbox. No model is needed for that. `round` counts the tries before this one.
 */
export async function tryCode(job: BuildJob, stop?: AbortSignal, round: number = 0): Promise<CodeResult> {
  const programs = programsOf(job)
  const steps = deriveInstallBuild116(job)
  const isPage = hostedEntry75(job) !== null
  // A plain page needs no packages, whatever lies beside it.
  if (programs.length === 0 && !(steps?.build && isPage)) return result('not-applicable')
  const shell = await openGateShell(job, {}, stop)
  if (typeof shell === 'string') return result('not-run', shell)
  try {
    return await tryIn(shell, job, programs, steps, round)
  } finally {
    await shell.close()
  }
}

/** Without a connection, npm would go on trying for minutes. */
const givesUpSoon = 'export npm_config_fetch_retries=1 npm_config_fetch_retry_mintimeout=1000 PIP_RETRIES=1'

const inFolder = (folder: string, command: string) => (folder ? `(cd ${quoted(folder)} && ${command})` : command)

const result = (status: LaneResult['status'], reason = '', bad: BadFile[] = [], fault?: string): CodeResult => ({
  lane: { status, items: [], reason, ...(fault && { fault }) },
  bad,
})

type Steps = ReturnType<typeof deriveInstallBuild116>

async function tryIn(
  shell: GateShell,
  job: BuildJob,
  programs: readonly Program[],
  steps: Steps,
  round: number,
): Promise<CodeResult> {
  const trial = { shell, job }
  const fault =
    (await compile(trial, programs)) ?? (await install(trial, programs, steps)) ?? (await build(trial, steps))
  if (fault) return fault
  const told: string[] = []
  const wants: Record<string, string> = {}
  let isSeen = false
  for (const program of programs) {
    const ran = await start(trial, program)
    if ('lane' in ran) return ran
    if (ran.more) wants[program.entry] = ran.more
    else isSeen = true
    const command = `“${[program.start, ran.more].filter(Boolean).join(' ')}”`
    told.push(ran.more ? `To do its work, it is started with ${command}.` : `It was started with ${command}.`)
    if (!program.test) continue
    noteWork(job, 'commands', [program.test])
    const tested = await shell.run(inFolder(program.folder, alone(program.test, 60)), testMs)
    const mistake = faultIn(job, tested, '')
    if (mistake) return mistake
    if (tested.code === 0) {
      told.push('Its tests pass.')
      isSeen = true
    } else if (tested.code && tested.code < 124) return failedTest(job, tested.out, told, round)
  }
  const tried = result(isSeen ? 'pass' : 'not-run', told.join(' '))
  if (Object.keys(wants).length > 0) tried.lane.wants = wants
  return tried
}

interface Trial {
  shell: GateShell
  job: BuildJob
}

/** Null where nothing is wrong, as for the steps after it. */
async function compile({ shell, job }: Trial, programs: readonly Program[]): Promise<CodeResult | null> {
  if (!programs.some(({ language }) => language === 'Python')) return null
  return faultIn(job, await shell.run('python3 -m compileall -q -x node_modules .', startMs), '')
}

async function install({ shell, job }: Trial, programs: readonly Program[], steps: Steps): Promise<CodeResult | null> {
  const needed = programs.length > 0 ? programs : [{ folder: '', install: steps?.install }]
  for (const { folder, install } of needed) {
    if (!install) continue
    await shell.run(givesUpSoon, startMs)
    noteWork(job, 'commands', [install])
    const installed = await shell.run(inFolder(folder, install), installMs)
    const missing = missingPackage.exec(installed.out)?.[0]
    if (installed.code && missing && !noNetwork.test(installed.out)) {
      const err = `the package manager refuses it: ${cut(missing, 300)}`
      const path = steps?.manifest ?? packagePath(job.files ?? {}) ?? ''
      return result('fail', `Its packages can't be installed: ${cut(missing, 200)}`, [{ path, err }], cut(missing, 200))
    }
    if (installed.code !== 0) return result('not-run', 'Its packages could not be installed for a trial.')
  }
  return null
}

async function build({ shell, job }: Trial, steps: Steps): Promise<CodeResult | null> {
  if (!steps?.build) return null
  noteWork(job, 'commands', [steps.build])
  const built = await shell.run(steps.build, installMs)
  const unfinished = `"${steps.build}" did not come to its end: ${lastLine(built.out)}`
  return faultIn(job, built, '') ?? (built.code === 0 ? null : result('not-run', unfinished))
}

/** `more`: what it wants to be started with, where it has only told that. */
async function start({ shell, job }: Trial, program: Program): Promise<{ more: string } | CodeResult> {
  noteWork(job, 'commands', [program.start])
  const ran = await shell.run(inFolder(program.folder, `echo | ${alone(program.start)}`), startMs)
  const fault = faultIn(job, ran, program.entry)
  if (fault) return fault
  if (ran.code === null || ran.code === 126 || ran.code === 127) {
    return result('not-run', 'Nothing here can run a program of this kind.')
  }
  if (/^Traceback|^\s+at .*:\d+:\d+\)?$/m.test(ran.out) && !/^EOFError/m.test(ran.out)) {
    return result('not-run', `It needs something that a trial has not: ${lastLine(ran.out)}`)
  }
  const hasEnded = ran.code < 124 && (ran.code > 0 || /^\s*usage:/i.test(ran.out))
  return { more: hasEnded ? argumentsIn(ran.out) : '' }
}

/** What a program's "usage: sort.py [-h] folder" says that it can't do without, as somebody would read it in a command. */
export function argumentsIn(out: string): string {
  const [, usage = ''] = /^usage:\s*((?:.{1,300})(?:\n[ \t]+\S.{0,300}){0,5})/im.exec(out) ?? []
  let needed = usage.replace(/^(?:\S*(?:python|node)[\d.]*\s+)?\S+/, '')
  // Brackets may stand in brackets.
  for (let before = ''; before !== needed; ) {
    before = needed
    needed = needed.replace(/\[[^[\]]*\]/g, ' ')
  }
  const words = needed.match(/<[^<>]+>|\{[^{}]+\}|[\w.|-]+/g) ?? []
  return words
    .filter((word) => /\w/.test(word))
    .map((word) => {
      if (word.startsWith('-')) return word
      const [choice = '', other] = word.replace(/[<>{}]/g, '').split(/[,|]/)
      // It is typed into a terminal, and a program may say anything.
      return other !== undefined && /^[\w.-]+$/.test(choice) ? choice : choice.trim().replace(/\W+/g, '_').toUpperCase()
    })
    .join(' ')
}

/** Either the program is wrong or its test. The program has the first turn, and it is handed over with a word on it. */
function failedTest(job: BuildJob, out: string, told: readonly string[], round: number): CodeResult {
  const { files = {} } = job
  const tests = Object.keys(files).filter(isTest)
  const test = tests.find((path) => placeOf(out, path) >= 0) ?? tests[0]!
  const program = testedBy(test, files)
  const path = round === 0 && program ? program : test
  const excerpt = cut(out.replace(/^\s*at .*$\n?/gm, '').trim(), 900)
  const failed = result('pass', told.join(' '), [{ path, err: `its tests fail:\n${excerpt}`, isSlight: true }])
  failed.lane.concern = cut(assertion.exec(out)?.[0].trim() ?? lastLine(out), 160)
  return failed
}

const assertion = /^.*(?:AssertionError|Expected|not ok|FAIL:).*$/m

const missingPackage = /^.*(?:\bE404\b|ETARGET|EJSONPARSE|No matching version found|No matching distribution found).*$/m
const noNetwork = /ENOTFOUND|EAI_AGAIN|ECONN|ETIMEDOUT|ProxyError|Temporary failure|Max retries|timed out/i

/** Mistakes of the code itself, whatever it was started with. Others may come from what is missing here. */
const mistakes =
  /^\s*(?:(?:Uncaught )?(?:NameError|SyntaxError|IndentationError|TabError|UnboundLocalError|ReferenceError)\b.*|TypeError: .*is not a (?:function|constructor).*|Error: Cannot find module '\.{1,2}\/.*|ImportError: cannot import name .*)$/m

function faultIn(job: BuildJob, { code, out }: Ran, entry: string): CodeResult | null {
  const mistake = code ? mistakes.exec(out)?.[0].trim() : undefined
  if (!mistake) return null
  const named = Object.keys(job.files ?? {})
    .map((path) => ({ path, at: placeOf(out, path) }))
    .filter(({ at }) => at >= 0)
  // Python names the innermost place last, Node.js first.
  const inOrder = named.toSorted((one, other) => one.at - other.at)
  const path = (/^Traceback/m.test(out) ? inOrder.at(-1) : inOrder[0])?.path ?? entry
  // What was installed may have mistakes of its own, which are nobody's here.
  if (!path) return null
  const err = `it can be read, but fails when it is started: ${cut(mistake, 300)}`
  return result(
    'fail',
    `When it is started, ${path} fails: ${cut(mistake, 200)}`,
    [{ path, err }],
    `${path}: ${cut(mistake, 200)}`,
  )
}

/** Behind "src/" or "./", with a line number. */
function placeOf(out: string, path: string): number {
  const places = [`/src/${path}:`, `/src/${path}"`, `"./${path}"`].map((name) => out.lastIndexOf(name))
  return Math.max(...places)
}

const lastLine = (out: string) =>
  cut(
    out
      .trim()
      .split('\n')
      .findLast((line) => /^\S*(?:Error|Exception)\b/.test(line)) ??
      out.trim().split('\n').at(-1) ??
      '',
    160,
  )
