/*
 * Turns what a build has recorded into lines for the user: first what falls short, then how the
 * project was made. The comparison of files before and after an update feeds both lists, and null
 * stands for no comparison. Each list is written as candidates in reading order, where an unmet
 * condition leaves a falsy value that is filtered out at the end. Findings from trying and reading
 * the project are used for particulars only while isAsChecked holds for the job.
 */
import { isAsChecked } from '#builder/check/check-whole'
import { type DeadEnd, deadEnds } from '#builder/check/dead-ends'
import { shown } from '#builder/delivery/names-in-text'
import type { BuildJob } from '#builder/job/job-record'
import type { BuilderSays } from '#builder/says'
import { asksForLanguage } from '#rules/language/languages'
import { cut } from '#rules/text'

/** What an update has done to the project, by path. */
export interface Changes {
  changed: string[]
  added: string[]
  removed: string[]
}

/**
 * Compares by path and exact text. Before {a: '1', b: '2'} and after {a: '3', c: '4'} give a as
 * changed, c as added and b as removed, so a renamed file appears as both removed and added.
 */
export function changesOf(before: Readonly<Record<string, string>>, after: Readonly<Record<string, string>>): Changes {
  const paths = Object.keys(after)
  return {
    changed: paths.filter((path) => path in before && before[path] !== after[path]),
    added: paths.filter((path) => !(path in before)),
    removed: Object.keys(before).filter((path) => !(path in after)),
  }
}

export const hasChanged = (changes: Changes): boolean => Object.values(changes).some(({ length }) => length > 0)

type Line = string | false | null | undefined
const told = (lines: readonly Line[]) => lines.filter((line): line is string => Boolean(line))

/** What the user has to know of a project that is handed over, since it isn't as they may think. */
export function shortcomings(job: BuildJob, request: string, changes: Changes | null, words: BuilderSays): string[] {
  const { gutKept93: gut = [], scopeKept98: kept = [], zipSkipped75: skipped = [], files = {} } = job
  const isChecked = isAsChecked(job)
  // Without a comparison, or when the update altered nothing, no wanted phrase is looked for and
  // none is reported as absent.
  const isUpdated = changes && hasChanged(changes)
  const text = isUpdated ? Object.values(files).join('\n') : ''
  // The search is verbatim, capitals included, over all files joined together.
  const absent = isUpdated ? phrasesIn(request).filter((phrase) => !text.includes(phrase)) : []
  return told([
    faultLeft(job, words),
    isChecked &&
      job.runtimeChecks20?.concern &&
      words('result.testsFail', { detail: shown(job.runtimeChecks20.concern) }),
    ...absent.map((phrase) => words('result.absent', { phrase: shown(phrase) })),
    gut.length > 0 && words('result.cutShort', { names: shown(gut) }),
    ...leadNowhere(deadEnds(job), words),
    kept.length > 0 && words('result.leftOut', { names: shown(kept) }),
    skipped.length > 0 && words('result.notTaken', { names: shown(skipped) }),
  ])
}

/** The user has taken it all the same. */
function faultLeft(
  { ready75, runtimeChecks20: tried, verifyError120: errors = {}, verification20 }: BuildJob,
  words: BuilderSays,
): Line {
  // Null is dropped by the caller, so a project without this approval gets no line about a
  // remaining fault.
  if (!ready75?.approved) return null
  // Only the first file with a syntax fault is named, and it takes precedence over a failed run,
  // so at most one line comes out.
  const [path] = verification20?.syntax.failed ?? []
  if (path)
    return words('result.faultIn', { path: shown(path), fault: shown(errors[path] ?? words('result.unreadable')) })
  return (
    tried?.status === 'fail' &&
    `${words('result.stillFails')} ${words('result.fails', { told: shown(tried.reason), fault: shown(tried.fault ?? '') })}`
  )
}

const mostNamed = 3

function leadNowhere(ends: readonly DeadEnd[], words: BuilderSays): string[] {
  const lines = ends.map(({ path, ref, kind }) =>
    words(`result.deadEnds.${kind}`, { ref: shown(ref), path: shown(path) }),
  )
  // Five dead ends give three lines and a fourth that counts the other 2, while exactly three are
  // listed without a count.
  const more = lines.length - mostNamed
  return more > 0 ? [...lines.slice(0, mostNamed), words('result.moreMissing', { count: more })] : lines
}

/**
 * Straight and curly quotes have a group each, so only one of the two is filled per match.
 */
const quoted = /"([^"]{2,60})"|“([^”]{2,60})”/g
/**
 * "Change the title to Blue Garden 2" yields "Blue Garden 2": a capitalised word, then up to three
 * more that are capitalised or numbers. The closing lookahead refuses an ending that runs into a
 * file name such as Main.js.
 */
const target =
  /\b(?:title|name|heading|label|text)\b(?:[^.!?\n]|[.!?](?=\S)){0,50}?\bto\s+["'“‘]?([A-Z][\p{L}\p{N}'-]*(?: (?:[A-Z][\p{L}\p{N}'-]*|\d+)){0,3})(?![\p{L}\p{N}'-]|\.\w)/u

/** Texts that the user wants to read in the project. */
function phrasesIn(request: string): string[] {
  const phrases = Array.from(request.matchAll(quoted), ([, straight, round]) => (straight ?? round)!)
  const wanted = target.exec(request)?.[1]
  // "Translate the text to German" wants other words.
  const isText = wanted && !asksForLanguage(`in ${wanted}`)
  // A text that is both quoted and named after "to" is found twice, and the set keeps it once.
  return [...new Set(isText ? [...phrases, wanted] : phrases)]
}

/**
 * Up to 24 commands can be found, so 16 of them show as 14 and an ellipsis.
 */
const mostCommands = 14

/**
 * A language that isn't listed here is shown by the job's own value.
 */
const languages: Readonly<Record<string, string>> = { python: 'Python' }

/** How it was made and looked over, for whoever asks. */
export function particulars(job: BuildJob, changes: Changes | null, words: BuilderSays): string[] {
  const { convertLang: language, envExample63: names = [], verifyUnsupported: unread = [] } = job
  // What was found of other files says nothing of these.
  const { runtimeChecks20: tried, scopeChecklist20, readBack116: read } = isAsChecked(job) ? job : {}
  // Null changes become three empty lists, and the lines about changed, added and removed files
  // fall away.
  const { changed = [], added = [], removed = [] } = changes ?? {}
  const files = Object.keys(job.files ?? {})
  const wishes = scopeChecklist20 ?? []
  const commands = specCommandsOf(job.specText20 ?? '').map((name) => `.${name}`)
  // Without such a step the files are listed whenever there are any, since nothing has named them.
  const written = job.works?.find(({ kind }) => kind === 'editing')
  // Any status other than pass counts as open. With one open wish of four that one is quoted, with
  // all four open the line is left out.
  const open = wishes.filter(({ status }) => status !== 'pass')
  // A run that failed is passed over here, as this list tells only of other outcomes.
  return told([
    tried?.reason &&
      tried.status !== 'fail' &&
      words('result.tried', { told: shown(tried.reason), isSeen: tried.status === 'pass' }),
    Boolean(language) && words('result.converted', { language: languages[language!] ?? language! }),
    Boolean(job.treeSeed) && words('result.asListed'),
    Boolean(job.zipSeed) && words('result.fromArchive'),
    changed.length > 0 && words('result.changed', { names: shown(changed) }),
    added.length > 0 && words('result.added', { names: shown(added) }),
    removed.length > 0 && words('result.removed', { names: shown(removed) }),
    // Where nothing could be proven, the test has failed and not the wish.
    open.length < wishes.length &&
      open.length > 0 &&
      words('result.unproven', {
        wishes: open
          .slice(0, mostNamed)
          .map(({ text }) => `“${shown(cut(text, 80))}”`)
          .join(', '),
      }),
    ...(read?.issues ?? []).slice(0, mostNamed).map((issue) => words('result.look', { issue: shown(issue) })),
    unread.length > 0 && words('result.notRead', { names: shown(unread.map(({ path }) => path)) }),
    names.length > 0 && words('result.settings', { names: shown(names) }),
    commands.length > 1 &&
      words('result.commands', {
        names: `${commands.slice(0, mostCommands).join(', ')}${commands.length > mostCommands ? ', …' : ''}`,
      }),
    // How it was made names them already.
    !files.every((path) => written?.on.includes(path)) &&
      words('result.files', {
        count: files.length,
        names: `${shown(files.slice(0, 30))}${files.length > 30 ? ', …' : ''}`,
      }),
  ])
}

/**
 * File endings, domain endings and the like, which may also stand in a description with a bare dot
 * before them.
 */
const noCommand = new Set('js json md html css txt com net org io fr co uk ai app dev me my id zip www'.split(' '))

/** The commands that a description names with a dot before them, as bots have them: ".help". */
function specCommandsOf(spec: string): string[] {
  // The dot may not follow a letter, digit, dot, slash or hyphen: "use .help, see bot.js" gives
  // only help.
  const names = Array.from(spec.matchAll(/(?<![\w./-])\.([a-z][a-z\d]{1,30})\b/gi), ([, name]) => name!.toLowerCase())
  // Version marks such as .v2 are dropped before the limit is applied, so they take no place from
  // real names.
  return [...new Set(names)].filter((name) => !noCommand.has(name) && !/^v\d+$/.test(name)).slice(0, 24)
}
