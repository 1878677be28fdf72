import { isAsChecked } from '#builder/check/check-whole'
import { programsOf, quoted } from '#builder/check/programs'
import { hostedEntry75 } from '#builder/delivery/single-page'
import type { BuildJob } from '#builder/job/job-record'
import type { BuilderSays } from '#builder/says'

/** How a program is started by whoever has downloaded it. A page has its button, and mere files are opened. */
export function startLines(job: BuildJob, words: BuilderSays): string[] {
  const programs = programsOf(job)
  if (programs.length === 0) return []
  const wants = (isAsChecked(job) && job.runtimeChecks20?.wants) || {}
  const commands = programs.flatMap(({ folder, entry, install, build, start }) => [
    folder && `cd ${quoted(folder)}`,
    ...install.split(' && '),
    build,
    [start, wants[entry]].filter(Boolean).join(' '),
  ])
  const [first] = programs
  return [
    words('start'),
    ['```bash', ...commands.filter((command) => command !== '').map(onThisComputer), '```'].join('\n'),
    ...(hostedEntry75(job) ? [words('startedPage')] : []),
    ...(first!.test ? [words('tests', { command: `\`${onThisComputer(first!.test)}\`` })] : []),
  ]
}

/** There Python has another name and keeps its things elsewhere. */
const onThisComputer = (command: string) =>
  /Windows/.test(navigator.userAgent)
    ? command.replace(/^python3\b/, 'python').replace(/^env\/bin\//, 'env\\Scripts\\')
    : command
