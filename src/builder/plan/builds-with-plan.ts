import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { keepStory } from '#builder/delivery/story'
import { scopeOf } from '#builder/finished/which-files'
import { buildLog } from '#builder/job/activity'
import { type BuildJob, emptyJob, type PlannedEntry } from '#builder/job/job-record'
import { newJobId20 } from '#builder/job/job-status'
import { buildSpecOf } from '#builder/plan/agreed-description'
import { builderSays } from '#builder/says'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { inFence } from '#rules/answers/fences'
import { isSafePath } from '#rules/builds/project-paths'
import type { Requirement } from '#rules/builds/requirements'
import { listed } from '#rules/phrases'
import { begunLarge, cut } from '#rules/text'
import type { Understanding } from '#wishes/intents'

/**
 * Builds that bring their plan along: one file of the user's, a project in another language, files that are drawn as a
 * tree. The request itself is the go-ahead, so nothing is shown first.
 */
export function freshBuildJob33(more: BuildJob = {}): BuildJob {
  return { ...emptyJob(), jobId20: newJobId20(), ...more }
}

/** Makes the job the chat's own, and starts it. Where the user has set a hold, that is answered instead. */
export function begin(chat: Chat, job: BuildJob, icon: string, line: string, liftsHold = false): string | null {
  if (ensureConversationState20(chat).holdBuilds && chat.holdUntil20 && !liftsHold) return builderSays(chat)('hold')
  delete chat.holdUntil20
  transitionConversationState20(chat, { holdBuilds: false, stage: 'BUILDING', holdRequest20: null })
  chat.build = true
  keepStory(chat)
  chat.buildJob = job
  buildLog(job, icon, line)
  save(chat)
  void guard('Running a build', async () => late.buildRunPass?.(chat.id), undefined)
  return null
}

export interface Paste {
  /** What is to be done with it; it may be empty. */
  instruction: string
  code: string
  /** Of an attached file. */
  fileName?: string
}

const leastPaste = 1500
const leastCode = 1200
const leastShare = 0.55
const mostProse = 400
const codeWords = new RegExp(
  String.raw`\b(?:${listed(
    `function, class, import, export, const, let, var, return, if, else, for, while, switch, case, try, catch, throw, new, def,
  public, private, static, void, async, await, require`,
  ).join('|')})\b`,
)

/** A message that is one whole file of code, with hardly a sentence around it: that file is to be changed. */
export function splitPasteForBuild(
  text: string,
  { validated }: { validated?: Pick<Understanding, 'intent'> | null } = {},
): Paste | null {
  if (validated?.intent === 'question' || text.length < leastPaste) return null
  let isFenced = false
  const lines = text.split('\n').map((line) => {
    const isFence = /^\s*```/.test(line)
    if (isFence) isFenced = !isFenced
    const isCode =
      isFence || isFenced || /[{};]/.test(line) || codeWords.test(line) || /^\s*(?:\/\/|\/\*|--)/.test(line)
    return { line, isCode }
  })
  const [first, last] = [lines.findIndex(({ isCode }) => isCode), lines.findLastIndex(({ isCode }) => isCode)]
  const length = lines.reduce((sum, { line, isCode }) => sum + (isCode ? line.length + 1 : 0), 0)
  if (first < 0 || length < leastShare * text.length) return null
  const prose = (from: number, to?: number) =>
    lines
      .slice(from, to)
      .map(({ line }) => line)
      .join(' ')
      .trim()
  const [before, behind] = [prose(0, first), prose(last + 1)]
  const instruction = before || behind
  if (`${before} ${behind}`.trim().length > mostProse || instruction.includes('?')) return null
  const code = lines
    .slice(first, last + 1)
    .map(({ line }) => line)
    .join('\n')
    .replace(/^\s*```[a-z]*[^\S\n]*\n/i, '')
    .replace(/\n\s*```\s*$/, '')
    .trim()
  return code.length < leastCode ? null : { instruction, code }
}

const plainName = /^[\w-]+\.(?:js|mjs|cjs|ts|py|html|css|json|md|txt|sh|php|java|go|rs|ya?ml|xml)$/i
const python = /^\s*(?:def\s+\w+|from\s+[\w.]+\s+import\b|import\s+(?:os|sys|asyncio|telegram)\b)/m
const script =
  /\bimport\b[^;\n]*\bfrom\s*["']|\bexport\s+(?:default|const|function|class)\b|\brequire\(|\w\s*=>|\bfunction\s+\w+\s*\(|\b(?:const|let|var)\s+\w+\s*=/

/** What the file is called: by itself, in the request, or by what its code is written in. */
export function pasteFileNameOf(instruction: string, code: string, known?: string | null): string | null {
  const own = known?.trim().split(/[\\/]/).at(-1) ?? ''
  if (plainName.test(own)) return own
  const named = /[\w-]+\.(?:js|mjs|ts|py|html|css|json)\b/i.exec(instruction)?.[0]
  if (named) return named
  if (!code.includes('import {') && python.test(code)) return 'main.py'
  return script.test(code) ? 'index.js' : null
}

const little = listed('in, to, of, the, a, an, for, with, on, and')

/** "please add a reminder feature to the bot" is a "Reminder Feature". */
export function editProjectNameOf(instruction: string): string {
  const name = instruction
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/^(?:please )?(?:i want to |i want |help me )?/i, '')
    .replace(/^(?:implement|add|fix|update|change|make|create|build|modify) /i, '')
    .replace(/ (?:in|to|into|on) (?:this|it|the (?:code|file|bot|project))\.?$/i, '')
    .replace(/^(?:the|an?) /i, '')
  if (!name) return 'Updated Project'
  const words = name.split(' ').map((word, place) => (place > 0 && little.includes(word) ? word : begunLarge(word)))
  return cut(words.join(' '), 48)
}

/** False when nobody can tell what file this is. A sentence tells why it doesn't begin. */
export function seedEditBuild(chat: Chat, paste: Paste & { filename?: string }): boolean | string {
  const { instruction, code } = paste
  const path = pasteFileNameOf(instruction, code, paste.fileName ?? paste.filename)
  if (!path) return false
  const job = freshBuildJob33({
    projectName: editProjectNameOf(instruction),
    manifest: [{ path, desc: instruction || 'Apply the requested change to this file', seed: true }],
    editSeed: true,
    seedFiles: { [path]: code },
  })
  const size = Math.max(1, Math.round(code.length / 1024))
  const line = `Got your file ${path} (${size} KB) — applying the change to it directly. No new project is being planned from it.`
  return begin(chat, job, '📥', line) ?? true
}

export type Language = 'python' | 'javascript' | 'typescript'
const languageNames: Readonly<Record<Language, string>> = {
  python: 'Python',
  javascript: 'JavaScript',
  typescript: 'TypeScript',
}

/** Also "pyhton", but not "pygame". */
export function convertLangOf75(text: string): Language | null {
  const said = text.toLowerCase()
  const [, letters = ''] = /\bpy([a-z]{2,5})\b/.exec(said) ?? []
  if ([...'thon'].filter((letter) => letters.includes(letter)).length >= 2) return 'python'
  const other = /\b(?:javascript|node\.?js|typescript)\b/.exec(said)?.[0]
  return other ? (other === 'typescript' ? 'typescript' : 'javascript') : null
}

const converts = /\b(?:convert|rewrite|rebuild|remake|port|translate|turn|redo|reconstruct)\b/i
const wantsConversion = ({ what_user_wants: want, requirements }: Understanding) =>
  converts.test([want, ...requirements.map(({ claim }) => claim)].join('\n'))
const asks: readonly Understanding['intent'][] = ['question', 'chat']

/** A question that may have meant the order. */
export function convertAmbiguous75(text: string, understanding: Understanding): Language | null {
  return asks.includes(understanding.intent) && wantsConversion(understanding) ? convertLangOf75(text) : null
}

/** Without an understanding, as beside an archive, the words themselves decide. */
export function convertTargetOf(text: string, ...[understanding]: [(Understanding | null)?]): Language | null {
  const language = convertLangOf75(text)
  if (!language || understanding === null) return null
  if (!understanding) return converts.test(text) || /\bversion\b/i.test(text) ? language : null
  return !asks.includes(understanding.intent) && wantsConversion(understanding) ? language : null
}

export function convertRequirements75(language: string): Requirement[] {
  const name = languageNames[language as Language] ?? 'JavaScript'
  const claim = `Convert this project to ${name}, keeping every function, command and behaviour the same`
  return [{ claim_id: 'c-convert', type: 'purpose', claim, source_message_id: '', quote: '', polarity: 'POSITIVE' }]
}

/** In characters: as much of the old project as a model is shown at once. */
const mostAtOnce = 42_000

/** The finished project in another language. One that is too long is converted part by part. */
export function seedConvertBuild(chat: Chat, finished: BuildJob, language: Language): void {
  const name = languageNames[language] ?? 'JavaScript'
  const groups: string[] = ['']
  for (const [path, text] of Object.entries(finished.files ?? {})) {
    if (finished.binaryFiles116?.[path]) continue
    const chunk = `### ${path}\n${inFence(text)}\n\n`
    if (groups.at(-1) && groups.at(-1)!.length + chunk.length > mostAtOnce) groups.push('')
    groups[groups.length - 1] += chunk
  }
  const only = language === 'python' ? ' (.py files + requirements.txt; NO .js files, NO package.json)' : ''
  const [first = '', ...others] = groups.map(
    (chunks) =>
      `CONVERT THIS PROJECT TO ${name.toUpperCase()}. Reconstruct the whole project in ${name}, keeping every function, command and behaviour the same as the existing version below. Plan ${name} files only${only}.\n\nTHE EXISTING PROJECT — port all of it:\n\n${chunks}`,
  )
  const projectName = finished.projectName || 'Project'
  const job = freshBuildJob33({
    projectName,
    convertedFrom: finished.jobId20 ?? null,
    convertLang: language,
    convertSpec: first,
    specText20: first,
    requirements20: convertRequirements75(language),
    ...(others.length > 0 && {
      nextPart75: { totalParts: groups.length, part: 1, remaining: others.map((convertSpec) => ({ convertSpec })) },
    }),
  })
  if (others.length > 0) {
    buildLog(
      job,
      '✂️',
      `Converting in ${groups.length} parts — the project is over the 42,000-character convert limit, so each part converts on its own and the parts merge into one project.`,
    )
  }
  begin(chat, job, '🔁', `Converting ${projectName} to ${name} — same functions and commands, new language.`, true)
}

/**
 * Goes on to the next part of a long conversion once all files of this one are there. What was written stays, and the whole
 * is looked over at the end.
 */
export function takeNextPart(job: BuildJob): boolean {
  const { nextPart75: parts, manifest = [], files = {} } = job
  const [next, ...remaining] = parts?.remaining ?? []
  if (!parts || !next || !manifest.every(({ path }) => Object.hasOwn(files, path))) return false
  const part = parts.part + 1
  const written = [...(parts.written ?? []), ...manifest]
  Object.assign(job, {
    convertSpec: next.convertSpec,
    specText20: next.convertSpec,
    manifest: [],
    nextPart75: { ...parts, part, remaining, written },
  } satisfies BuildJob)
  buildLog(job, '✂️', `Part ${part} of ${parts.totalParts}`)
  return true
}

/** All parts together are the project. */
export function joinParts(job: BuildJob): void {
  const { written = [], remaining = [] } = job.nextPart75 ?? {}
  if (remaining.length > 0 || written.length === 0) return
  const own = job.manifest ?? []
  job.manifest = [...written.filter(({ path }) => !own.some((entry) => entry.path === path)), ...own]
  delete job.nextPart75
}

export interface DrawnTree {
  files: string[]
  /** What its first file is to be called. */
  nameIt: string | null
}

const leastFiles = 4
const treeFile = /\.(?:py|[cm]?[jt]sx?|json|txt|md|html?|s?css|toml|ya?ml|ini|cfg|sh|sql|csv|xml|svg)$/i

/** The files that a request lists as a drawn tree, with "├──" and "└──". */
export function explicitTreeOf(text: string): DrawnTree | null {
  if (!/\b(?:create|build|make|generate|reconstruct)\b/i.test(text)) return null
  const entries = text.split('\n').flatMap((line) => {
    const [before, name] = /^(.*?[├└]──\s*)(\S+)/.exec(line)?.slice(1) ?? []
    return before && name ? { name, depth: Math.max(0, Math.round((before.length - 4) / 4)) } : []
  })
  const folders: string[] = []
  const files: string[] = []
  for (const [place, { name, depth }] of entries.entries()) {
    // What `tree` prints has no slash behind its folders.
    if (name.endsWith('/') || (entries[place + 1]?.depth ?? 0) > depth) {
      folders.length = Math.min(folders.length, depth)
      folders[depth] = name.replace(/\/$/, '')
    } else if (treeFile.test(name)) files.push([...folders.slice(0, depth).filter(Boolean), name].join('/'))
  }
  if (files.length < leastFiles) return null
  return { files, nameIt: /\bname it ([\w-]+\.(?:py|m?js))\b/i.exec(text)?.[1] ?? null }
}

const isEntry = (path: string) => /^(?:bot|main|index|app)\.(?:py|m?js)$/i.test(path)

/** Builds exactly the files that were listed. Gives the line that says why it doesn't begin. */
export function seedTreeBuild(chat: Chat, { files, nameIt }: DrawnTree, text: string = ''): string | null {
  const safe = files.filter(isSafePath)
  const entry = nameIt && !safe.includes(nameIt) ? safe.findIndex(isEntry) : -1
  const paths = safe.map((path, place) => (place === entry ? nameIt! : path))
  const isPython = paths.filter((path) => /\.py$/i.test(path)).length * 2 >= paths.length
  const desc = isPython
    ? 'Python file — reconstruct the existing project (described in the spec) in Python here, keeping the same functions'
    : 'part of the project — build exactly this file from the spec'
  const manifest = paths.map((path): PlannedEntry => ({ path, desc }))
  const job = freshBuildJob33({
    projectName: nameIt?.replace(/\.\w+$/, '') || 'Project',
    manifest,
    // Without their folders, the names in the text would leave out all that lies in one.
    scope20: scopeOf(manifest),
    treeSeed: true,
    specText20: [buildSpecOf(chat), text].filter(Boolean).join('\n\n'),
  })
  return begin(chat, job, '🌳', `Building exactly the ${paths.length} files you listed — no re-planning.`)
}
