/*
 * Builds the answer to an upload that came without a question. In English, one inspection of all
 * files that were read gathers paths, languages, folders and a guess by fixed rules, and each file
 * then gets a line or, for an archive, a block of its own. In other tongues the answer is shorter:
 * a card for each file and the question, with no inspection. Contents of archives come from the
 * shared map `zipWorkspaces`, looked up by the file's key, so an archive without an entry there is
 * told with no files.
 */
import type { Told } from '#core/says'
import { attachmentProcessedBlock65, fileCard, shortSize } from '#files/answer-from-files'
import { zipWorkspaces } from '#files/archives/zip'
import type { Attachment } from '#files/attachment'
import { usualBudget } from '#files/passages'
import { vxReadErrorText20 } from '#files/read-errors'
import { type FilesSays, filesSays } from '#files/says'
import { literal } from '#rules/language/literal'
import { zipRootStrip36 } from '#rules/safety/paths'

/** What an upload without a word looks like, by fixed rules: nothing is run, and no model is asked. */
export interface Inspection {
  /**
   * Paths inside an archive, or the bare name of a file sent by itself. Images and videos are not
   * among them, unless a video has text.
   */
  files: string[]
  /** The most frequent first. */
  langs: string[]
  /**
   * Top folders alone, at most six: "src/lib/a.ts" gives "src".
   */
  dirs: string[]
  entries: string[]
  readme: boolean
  /**
   * One for each file outside an archive that fits a case, so two images give "image" twice.
   * Archives add nothing here.
   */
  kinds: string[]
  /**
   * Empty where no rule holds, and then the answer leaves its sentence out.
   */
  guess: string
}

declare module '#core/records' {
  // Merged into the `Chat` of that module for the type checker alone. The field is optional, so a
  // chat without an inspection stays valid.
  interface Chat {
    inspect73?: Inspection
  }
}

/**
 * Keys are lower case and without the dot, as `note` looks them up. Endings that share a name are
 * counted together: three .js and two .mjs make five for JavaScript, while .jsx counts apart.
 */
const languages = new Map(
  Object.entries({
    js: 'JavaScript',
    mjs: 'JavaScript',
    cjs: 'JavaScript',
    ts: 'TypeScript',
    jsx: 'JavaScript (React)',
    tsx: 'TypeScript (React)',
    py: 'Python',
    html: 'HTML',
    css: 'CSS',
    json: 'JSON',
    md: 'Markdown',
    php: 'PHP',
    java: 'Java',
    sh: 'Shell',
    rb: 'Ruby',
    go: 'Go',
    sql: 'SQL',
    txt: 'text',
  }),
)

/**
 * Tested before a text is added, not after, so the scan may end up to 4,001 characters above it:
 * one line break and the 4,000 that a file may give.
 */
const mostScanned = 30_000
const isPdf = (name: string) => /\.pdf$/i.test(name)

export function inspectSummary73(attached: readonly Attachment[]): Inspection {
  const seen = { counts: new Map<string, number>(), dirs: new Set<string>(), entries: [] as string[] }
  const [files, kinds]: string[][] = [[], []]
  let readme = false
  let scan = ''
  // Takes in one file, from an archive or by itself. Each path is recorded even when the scan is
  // full; only the text is then left out.
  const note = (path: string, text: string) => {
    files!.push(path)
    const steps = path.split('/')
    const name = steps.at(-1)!
    const language = languages.get(/\.([a-z\d]+)$/i.exec(name)?.[1]?.toLowerCase() ?? '')
    if (language) seen.counts.set(language, (seen.counts.get(language) ?? 0) + 1)
    // A path without a slash has no folder, and one that begins with a slash has an empty first
    // step, which is no folder either.
    if (steps.length > 1 && steps[0]) seen.dirs.add(steps[0])
    if (/^readme(?:\.[^.]*)?$/i.test(name)) readme = true
    if (/^(?:index|main|app|bot|server)\.(?:js|mjs|ts|py|html)$/i.test(name)) seen.entries.push(path)
    if (scan.length < mostScanned) scan += `\n${text.slice(0, 4000)}`
  }
  // The order of the cases matters: an archive is opened before its type or text is looked at, and
  // an image counts as an image even if it has text.
  for (const file of attached) {
    const { name, text, zipText, zipKey, type = '', videoFrames, pdfFailed } = file
    if (zipKey) for (const [path, content] of workspaceOf(file)?.files ?? []) note(path, content)
    else if (!type.startsWith('image/') && (text !== undefined || zipText !== undefined)) {
      // An empty text gives way to `zipText`, which `??` would not do.
      note(name, text || zipText || '')
      kinds!.push(isPdf(name) ? 'PDF document' : 'text/code file')
    } else if (type.startsWith('image/')) kinds!.push('image')
    else if (videoFrames) kinds!.push('video')
    else if (pdfFailed) kinds!.push('unreadable PDF')
  }
  // The sort is stable, so languages with equal counts stay in the order they were first met.
  // Cutting to four comes after sorting, or a frequent one could be lost.
  return {
    files: files!,
    langs: [...seen.counts]
      .sort(([, one], [, other]) => other - one)
      .slice(0, 4)
      .map(([language]) => language),
    dirs: [...seen.dirs].slice(0, 6),
    entries: seen.entries.slice(0, 3),
    readme,
    kinds: kinds!,
    guess: guessed(files!, kinds!, scan),
  }
}

/**
 * Rules go from the particular to the general and the first that holds wins. A project with
 * package.json and commands/ban.js, and no bot's name in it, is told as a command-per-file tool,
 * not as a Node.js project.
 */
function guessed(files: readonly string[], kinds: readonly string[], scan: string): string {
  const said = scan.toLowerCase()
  const paths = files.join(' ').toLowerCase()
  // Compares the last step of each path exactly, so "web/index.html" is found and "Index.html" is
  // not.
  const hasFile = (...names: string[]) => files.some((path) => names.includes(path.split('/').at(-1)!))
  const rules: [boolean, string][] = [
    [
      /baileys|whatsapp/.test(said) || /antilink|antidelete/.test(paths),
      'a WhatsApp bot project (Baileys), with one file per command',
    ],
    [/telegraf|telegram/.test(said), 'a Telegram bot project'],
    [said.includes('discord'), 'a Discord bot project'],
    [files.some(isCommand), 'a bot or tool with a command-per-file structure'],
    [hasFile('package.json'), 'a Node.js project'],
    [hasFile('requirements.txt', 'main.py', 'app.py'), 'a Python project'],
    [hasFile('index.html'), 'a website (HTML/CSS/JavaScript)'],
    [files.length === 1 && kinds.includes('PDF document'), 'a PDF document'],
    [files.length > 1, `a collection of ${files.length} files`],
  ]
  // A single text file that no rule knows ends here with an empty guess, and so do images alone.
  return rules.find(([holds]) => holds)?.[1] ?? ''
}

/**
 * The last step is cut off first: "src/commands/ping.js" is one, but a file that is itself called
 * "commands" is not.
 */
const isCommand = (path: string) => path.split('/').slice(0, -1).includes('commands')

const workspaceOf = ({ zipKey = '' }: Attachment) => zipWorkspaces.get(zipKey)

/** The one wording for a file of which something is missing. */
export function partialNote76({ readPartial20, zipKey, name }: Attachment): string {
  // Callers test the result for being empty to tell whether the file was read whole.
  if (!readPartial20) return ''
  if (zipKey) return 'Read in part — some members were listed by name only; ask for one by name to read it in full.'
  const what = isPdf(name) ? 'some pages' : /\.pptx$/i.test(name) ? 'some slides' : 'some of it'
  return `Read in part — ${what} could not be read.`
}

/**
 * Added below the question in the English answer alone.
 */
const options = [
  'Analyse it and explain how it works',
  'Find bugs and fix what is broken',
  'Add new features',
  'Rebuild it, keeping its existing features',
  'Convert it to another language',
  'Something else — just tell me',
]

/** Says what has arrived, that nothing was done with it, and asks what to do. */
export function ingestAck40(read: readonly Attachment[], failed: readonly Attachment[], told?: Told): string {
  const says = filesSays(told)
  // Counts failed files too, as they were sent as well.
  const question = says('sent.what', { count: read.length + failed.length })
  // English tells more of what was found in them.
  if (says.tongue !== 'en') {
    const unread = failed.map((file) => unreadLine(file, says))
    const cards = read.map((file) => `${fileCard(file, says)}${file.pdfPassword65 ? ` — ${says('sent.locked')}` : ''}`)
    // Of what isn't there, nothing can be done.
    if (read.length === 0) return unread.join('\n')
    return [...cards, ...unread, '', question].join('\n')
  }
  // Done once for all files and only after the other tongues have returned, since their cards need
  // none of it.
  const found = inspectSummary73(read)
  const processed = attachmentProcessedBlock65(read)
  const isLong = read.some(
    ({ text, zipText, textBegins }) => textBegins || (text || zipText || '').length > usualBudget,
  )
  return [
    ...read.flatMap((file) => (file.zipKey ? archiveLines(file, found) : lineOf(file, found))),
    ...failed.map(failedLine),
    ...(processed ? ['', processed] : []),
    ...(isLong
      ? [
          '',
          'Long files are answered from the most relevant passages (60,000-character retrieval budget), not the whole text.',
        ]
      : []),
    ...(found.guess ? ['', `**My initial understanding:** this looks like ${found.guess}.`] : []),
    '',
    question,
    ...options.map((option) => `• ${option}`),
  ].join('\n')
}

/** One that was never taken would be as much too many in another format. */
export function unreadLine({ name, error = '', isRefused }: Attachment, says: FilesSays): string {
  return isRefused
    ? `**${literal(name)}** — ⚠ ${literal(says.retell('refused', error))}`
    : says('sent.unreadable', { name: literal(name) })
}

/**
 * Closes the reason with a full stop unless it has one, since the advice follows as a sentence. A
 * refused file gets no advice to send it in another format.
 */
function failedLine({ name, error = 'could not be read', isRefused }: Attachment): string {
  const said = error.endsWith('.') ? error : `${error}.`
  const advice =
    ' If you can, send it in another format — for example a ZIP of the source, or the text pasted into the chat.'
  return `**${literal(name)}** — ⚠ ${literal(said)}${isRefused ? '' : advice}`
}

const unchanged = 'Nothing has been changed.'
/**
 * Without a locale given, the separators are those of the machine it runs on: 12345 may become
 * "12,345" or "12.345".
 */
const grouped = (count: number) => count.toLocaleString()

/** The first that holds says what there is to say. */
const lines: ((file: Attachment, found: Inspection) => string | false | undefined)[] = [
  (file) =>
    (file.videoFrames || file.type?.includes('video')) &&
    `(video, ${shortSize(file)}${lengthOf(file)}) — I can work from ${partsOf(file)}. ${unchanged}`,
  (file) =>
    file.status === 'unreadable' &&
    `(${shortSize(file)}) — ⚠ I could not read this file (${vxReadErrorText20(file.readError20)}). If you can, send it in another format.`,
  (file) =>
    file.type?.startsWith('image/') &&
    !file.unsupportedType &&
    `(image, ${shortSize(file)}) — attached and ready to look at. ${unchanged}`,
  (file) => file.audio && `(audio, ${shortSize(file)}) — ${heardOf(file)}`,
  (file) => file.unsupportedType && `(${shortSize(file)}) — ⚠ ${file.unsupportedType}`,
  (file) => file.pdfFailed && `(${shortSize(file)}) — ⚠ ${whyNoText(file)}`,
  (file, found) =>
    (file.text !== undefined || file.zipText !== undefined) && `(${shortSize(file)}) — ${readOf(file, found)}`,
  (file) => `(${shortSize(file)}) — attached. ${unchanged}`,
]

/**
 * The last entry of `lines` gives a text for any file, so `said` is never undefined. That entry
 * has to stay last and without a condition.
 */
function lineOf(file: Attachment, found: Inspection): string {
  const said = lines.map((line) => line(file, found)).find(Boolean)
  return `📎 **${literal(file.name)}** ${said}`
}

const lengthOf = ({ videoDuration }: Attachment) => (videoDuration ? `, ~${Math.round(videoDuration)}s` : '')

/**
 * A transcript outweighs the marks for failed or skipped speech, and failed comes before skipped.
 */
function partsOf({ videoTranscript65, audioFailed65, audioSkipped65 }: Attachment): string {
  if (videoTranscript65) return 'its frames and a transcript of its speech'
  if (audioFailed65) return 'its frames — its speech could not be transcribed'
  return audioSkipped65 ? 'its frames — its speech was not transcribed (over 5 minutes)' : 'its frames'
}

/**
 * An empty transcript counts as none, so the marks for failed and unfinished work are asked next.
 */
function heardOf({ text, audioFailed65, audioError117, audioTranscribing117 }: Attachment): string {
  if (text) return `${grouped(text.length)} characters transcribed · Ready. ${unchanged}`
  if (audioFailed65) {
    return `⚠ ${audioError117 ?? 'I could not transcribe this audio, so no transcript was produced.'}`
  }
  return audioTranscribing117 ? 'still transcribing — the transcript is not ready yet.' : `attached. ${unchanged}`
}

/**
 * A warning is passed on word for word, but only for files whose name doesn't end in .pdf.
 */
function whyNoText({ name, pdfPassword65, warn }: Attachment): string {
  if (!isPdf(name) && warn) return warn
  return pdfPassword65
    ? filesSays('')('sent.locked')
    : "I could not extract text from this PDF (it may be scanned or encrypted), so I can't inspect its contents."
}

function readOf(file: Attachment, { langs }: Inspection): string {
  // With `textBegins` set, the length is taken from `contentLength20`, or 0 without one, and not
  // measured on the text at hand.
  const length = file.textBegins ? (file.contentLength20 ?? 0) : (file.text || file.zipText || '').length
  const language = langs[0] ? `, looks like ${langs[0]}` : ''
  const part = partialNote76(file)
  return `${grouped(length)} characters read${language}${part ? ` ${part}` : ' · Ready.'} ${unchanged}`
}

function archiveLines(file: Attachment, { langs, dirs, entries, readme }: Inspection): string[] {
  const workspace = workspaceOf(file)
  const stored = [...(workspace?.files ?? [])].map(([path]) => path)
  // Its length is cut from each path, so it must be a beginning that all of them share. With
  // "bot-main/", "bot-main/index.js" becomes "index.js"; a path that is nothing but the wrapper
  // becomes empty and is dropped.
  const wrapper = zipRootStrip36(stored)
  const paths = stored.map((path) => path.slice(wrapper.length)).filter(Boolean)
  const left = (workspace?.truncated20 ?? 0) + (workspace?.skippedBig20 ?? 0)
  const part = partialNote76(file)
  const commands = paths.filter(isCommand)
  // A backtick in a name would end the code span and a line break would split the bullet, so each
  // run of them becomes one space.
  const quoted = (names: readonly string[]) => names.map((name) => `\`${name.replace(/[`\s]+/g, ' ')}\``).join(', ')
  // Nine paths give "and 3 more", as six are named. It is used only where there is no commands
  // folder to tell of.
  const more = paths.length > 6 ? ` — and ${paths.length - 6} more` : ''
  const notes = [
    `${paths.length} readable text file(s)${langs.length > 0 ? ` — mostly ${langs.join(', ')}` : ''}`,
    left > 0 &&
      `${left} further file(s) were not loaded into the workspace — the file-count or size limit was reached; ask for one by name to read it in full.`,
    part,
    dirs.length > 0 && `Folders: ${quoted(dirs.map((name) => `${name}/`))}`,
    commands.length > 0 &&
      `A \`commands/\` folder with ${commands.length} command file(s), e.g. ${quoted(commands.slice(0, 4).map((path) => path.split('/').at(-1)!))}`,
    readme && 'A `README.md` — the project description',
    entries.length > 0 && `Entry point: ${quoted(entries)}`,
    commands.length === 0 && paths.length > 0 && `Files include: ${quoted(paths.slice(0, 6))}${more}`,
    paths.some((path) =>
      path
        .split('/')
        .some((step, place, steps) => (step === '.env' && place === steps.length - 1) || step.startsWith('.env.')),
    ) && 'Settings files like `.env` are kept as-is and never generated',
  ]
  // Notes whose condition failed are false or empty and fall out here, so each remaining one gets
  // its bullet and no gaps are left.
  return [
    `📎 **${literal(file.name)}** (ZIP, ${shortSize(file)}) — inspected.`,
    '',
    "I've received your ZIP archive and inspected its contents. I haven't executed any scripts, installed anything or modified your files.",
    '',
    '**What I found:**',
    ...notes.flatMap((note) => (note ? `• ${note}` : [])),
  ]
}
