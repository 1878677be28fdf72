import { deliverBuild } from '#builder/delivery/finish'
import { bytesOf, withPagesBound } from '#builder/delivery/zip'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import { buildLog, buildRefresh } from '#builder/job/activity'
import { buildHold75 } from '#builder/job/hold-builds'
import type { BuildJob } from '#builder/job/job-record'
import { letBegin, missingFiles, mutateFile54 } from '#builder/job/job-status'
import { takeBuild } from '#builder/job/lock'
import { canJobContinue20 } from '#builder/job/may-go-on'
import { isOwnOrder } from '#builder/job/order-of-others'
import { buildRunPass } from '#builder/run-build'
import { type BuilderSays, builderSays } from '#builder/says'
import { holdsOthersWords } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { trackBlob } from '#files/blobs'
import { mimeForName } from '#files/downloads'
import { inFence } from '#rules/answers/fences'
import type { TextPart } from '#rules/asks/text-parts'
import { afterMove } from '#rules/builds/moved-file'
import { fileCalled, isSafePath } from '#rules/builds/project-paths'
import { undoStep } from '#rules/builds/undo-records'
import { boldName, literal } from '#rules/language/literal'
import { fuzzyFileCands100 } from '#rules/language/spelling'

/** What a message wants with the files of a finished build. */
export interface FileAsk {
  type:
    | 'file'
    | 'print'
    | 'inventory'
    | 'exists'
    | 'delete'
    | 'delete-fuzzy100'
    | 'delete-cancel100'
    | 'missing'
    | 'rename'
  /** The file of the project that is meant; null when none has that name. */
  path: string | null
  /** The name as the user has written it. */
  want: string
  /** Several that may be meant, the nearest first. */
  candidates?: string[]
  /** The path that it is to have. */
  to?: string
  /** Files that are to be deleted with it. */
  others?: string[]
  /** Only that much of it is to be shown. */
  part?: TextPart
}

const longestPrint = 45_000

const namesOf = (paths: readonly string[]) => paths.map(boldName).join(', ')

const has = ({ files }: BuildJob, path: string | null): path is string =>
  path !== null && files !== undefined && Object.hasOwn(files, path)
const pathsOf = ({ files = {} }: BuildJob) => Object.keys(files)
const listOf = (job: BuildJob, words: BuilderSays) =>
  words('file.files', { list: pathsOf(job).map(literal).join(', ') || words('file.none') })

/** Serves the files that were built here. The chat still speaks of them after it. */
export async function serveFileAsk(chat: Chat, job: BuildJob, ask: FileAsk): Promise<void> {
  const before = chat.messages.length
  await serveFiles(chat, job, ask)
  for (const message of chat.messages.slice(before)) {
    if (message.role === 'assistant' && !message.buildDone) message.ofBuild = true
  }
  save(chat)
}

/** Carries out what was asked by code alone: nothing here asks a model, but for a file that was never written. */
export async function serveFiles(chat: Chat, job: BuildJob, ask: FileAsk): Promise<void> {
  switch (ask.type) {
    case 'file':
      if (ask.path === null && (await writeWantedFile59(chat, job, ask.want))) return
      return serveBuildFile(chat, job, ask)
    case 'print':
      return serveBuildPrint47(chat, job, ask)
    case 'inventory':
    case 'exists':
      return serveBuildInventory99(chat, job, ask)
    case 'delete':
      return serveBuildDelete99(chat, job, ask)
    case 'delete-fuzzy100':
      return serveBuildDeleteFuzzy100(chat, job, ask)
    case 'delete-cancel100':
      return serveBuildDeleteCancel100(chat, ask)
    case 'missing':
      return writeMissing(chat, job)
    case 'rename':
      return renameFile(chat, job, ask)
  }
}

export async function serveBuildFile(chat: Chat, job: BuildJob, { path, want }: FileAsk): Promise<void> {
  const words = builderSays(chat)
  if (has(job, path)) {
    const isBinary = job.binaryFiles116?.[path]
    const { [path]: text = '' } = await withPagesBound(job.files!, chat, job)
    const blob = new Blob([bytesOf(text, isBinary)], { type: isBinary ? mimeForName(path) : 'text/plain' })
    await postAssistant20(chat, words('file.here', { name: boldName(path) }), {
      fileBlobUrl: trackBlob(URL.createObjectURL(blob), blob),
      fileName: path.split('/').at(-1)!,
      fileSize: blob.size,
    })
    return
  }
  const paths = pathsOf(job)
  const near = fuzzyFileCands100(want, paths)
  const offer = near.length === 1 ? near[0] : paths.length === 1 ? paths[0] : undefined
  if (offer) {
    const { ts } = await postAssistant20(
      chat,
      `${words('file.noSuch', { name: boldName(want) })} ${words('file.didYouMean', { name: boldName(offer) })}`,
    )
    job.fileOffer = { at: ts, sends: offer }
    save(chat)
    return
  }
  await postAssistant20(chat, notThere(chat, job, want))
}

/** With those that are, for whoever has mistaken the name. */
function notThere(chat: Chat, job: BuildJob, want: string): string {
  const words = builderSays(chat)
  return `${words('file.noSuch', { name: boldName(want) })} ${listOf(job, words)}`
}

export async function serveBuildPrint47(chat: Chat, job: BuildJob, ask: FileAsk): Promise<void> {
  const { path, want } = ask
  if (!has(job, path)) {
    await postAssistant20(chat, notThere(chat, job, want))
    return
  }
  const { text, note } = ask.part
    ? cutOut(job.files![path]!, ask.part, builderSays(chat))
    : { text: job.files![path]!, note: '' }
  if (text.length > longestPrint || job.binaryFiles116?.[path]) return serveBuildFile(chat, job, ask)
  const language = path.split('.').at(-1)!.toLowerCase()
  // A project that others have made may hold a letter that ends in a question.
  const isOfOthers = holdsOthersWords(chat) && { outsideText: true as const }
  await postAssistant20(chat, `${boldName(path)}${note}\n\n${inFence(text, language)}`, { ...isOfOthers })
}

function cutOut(whole: string, { label, linesOf }: TextPart, words: BuilderSays): { text: string; note: string } {
  const lines = whole.split('\n')
  const [first, last] = linesOf(lines.length)
  const text = lines.slice(first - 1, last).join('\n')
  return { text, note: ` — ${words('file.lines', { label, first, last, all: lines.length })}` }
}

export async function serveBuildInventory99(chat: Chat, job: BuildJob, { type, want }: FileAsk): Promise<void> {
  const words = builderSays(chat)
  const paths = pathsOf(job)
  if (type !== 'exists') {
    const lines = paths.map((path, place) => `${place + 1}. ${literal(path)}`)
    const head = words('file.has', { name: literal(job.projectName ?? ''), count: paths.length })
    await postAssistant20(chat, lines.length > 0 ? `${head}:\n\n${lines.join('\n')}` : `${head}.`)
    return
  }
  const found = fileCalled(paths, want)
  const near = fuzzyFileCands100(want, paths)
  const answer = found
    ? words('file.isThere', { name: boldName(found) })
    : near.length === 1
      ? `${words('file.noSuch', { name: boldName(want) })} ${words('file.butThere', { name: boldName(near[0]!) })}`
      : notThere(chat, job, want)
  await postAssistant20(chat, answer)
}

export async function serveBuildDelete99(chat: Chat, job: BuildJob, ask: FileAsk): Promise<void> {
  const { path, want, others = [] } = ask
  if (!has(job, path)) {
    await postAssistant20(chat, notThere(chat, job, want))
    return
  }
  await unlessBuilding(chat, () => remove(chat, job, [path, ...others]))
}

/** Changes files while nothing else does. Where something is being built, the user is told to stop that first. */
async function unlessBuilding(chat: Chat, change: () => Promise<void>): Promise<void> {
  const release = await takeBuild(chat.id)
  if (!release) {
    await postAssistant20(chat, builderSays(chat)('file.stopFirst'))
    return
  }
  try {
    await change()
  } finally {
    release()
    buildRefresh(chat.id)
  }
}

async function remove(chat: Chat, job: BuildJob, paths: readonly string[]): Promise<void> {
  const texts = Object.fromEntries(paths.map((path) => [path, job.files![path]!]))
  for (const path of paths) {
    archiveFileVersion20(job, path, texts[path], 'before it was removed')
    const drop = () => {
      const { [path]: _, ...others } = job.files ?? {}
      job.files = others
    }
    await mutateFile54(job, path, drop, 'delete')
  }
  const kept = paths.filter((path) => has(job, path))
  const gone = paths.filter((path) => !kept.includes(path))
  const isGone = gone.length > 0
  if (isGone) {
    // A record of its own, so that one "undo" brings back these files and nothing else.
    const files = Object.fromEntries(gone.map((path) => [path, texts[path]!]))
    job.undo20 = undoStep({ kind: 'job', files, removed: gone }, job.undo20)
    job.manifest = job.manifest?.filter((entry) => !gone.includes(entry.path)) ?? []
    job.failed = job.failed?.filter((path) => !gone.includes(path)) ?? []
  }
  for (const path of gone) {
    delete job.written20?.[path]
    buildLog(job, '🗑', `Removed ${path}`)
  }
  const words = builderSays(chat)
  const outcome = [
    ...(isGone ? [words('file.removed', { names: namesOf(gone), count: gone.length })] : []),
    ...kept.map((path) => words('file.notRemoved', { names: boldName(path) })),
  ].join('\n')
  const message = isGone ? await deliverBuild(chat, job, { said: outcome }) : await postAssistant20(chat, outcome)
  if (isGone && message) job.fileOffer = { at: message.ts, undoes: true }
  save(chat)
}

/** Why a file can't have this name. Empty when it can. */
export function cannotMove(words: BuilderSays, to: string, isThere: (path: string) => boolean): string {
  if (isThere(to)) return words('file.isTaken', { name: boldName(to) })
  return isSafePath(to) ? '' : words('file.noName', { name: boldName(to) })
}

/** What is said after it, with the files that had to change so that all still fit together. */
export function movedLine(words: BuilderSays, from: string, to: string, others: readonly string[]): string {
  const files = others.length > 3 ? words('file.others', { count: others.length }) : namesOf(others)
  const led = others.length > 0 && words('file.ledThere', { files })
  return [words('file.renamed', { from: boldName(from), to: boldName(to) }), led, words('file.undo')]
    .filter(Boolean)
    .join(' ')
}

async function renameFile(chat: Chat, job: BuildJob, { path, want, to = '' }: FileAsk): Promise<void> {
  const words = builderSays(chat)
  const hindrance = has(job, path) ? cannotMove(words, to, (one) => has(job, one)) : notThere(chat, job, want)
  if (hindrance || !has(job, path)) {
    await postAssistant20(chat, hindrance)
    return
  }
  await unlessBuilding(chat, async () => {
    const before = job.files!
    const led = afterMove(new Map(Object.entries(before)), path, to)
    const nameNow = (one: string) => (one === path ? to : one)
    const others = [...led.keys()].filter((one) => one !== to)
    const files = { ...Object.fromEntries([path, ...others].map((one) => [one, before[one]!])), [to]: null }
    job.undo20 = undoStep({ kind: 'job', files, removed: [path] }, job.undo20)
    const moved = Object.entries(before).map(([one, text]) => [nameNow(one), text])
    Object.assign(job, {
      files: { ...Object.fromEntries(moved), ...Object.fromEntries(led) },
      manifest: job.manifest?.map((entry) => ({ ...entry, path: nameNow(entry.path) })),
      // An undo needs the old name as well.
      ...(job.binaryFiles116?.[path] && { binaryFiles116: { ...job.binaryFiles116, [to]: true } }),
    } satisfies BuildJob)
    buildLog(job, '✎', `Renamed ${path} to ${to}`)
    await deliverBuild(chat, job, { said: movedLine(words, path, to, others) })
    save(chat)
  })
}

/** A name that is only nearly right deletes nothing: the user picks the file. */
export async function serveBuildDeleteFuzzy100(chat: Chat, job: BuildJob, ask: FileAsk): Promise<void> {
  const { path, want, candidates = [] } = ask
  const words = builderSays(chat)
  const question = path
    ? words('file.toRemove', { name: boldName(path) })
    : words('file.whichToRemove', { names: namesOf(candidates) })
  const { ts } = await postAssistant20(chat, `${words('file.noSuch', { name: boldName(want) })} ${question}`)
  job.pendingDelete100 = { path, want, at: ts, ...(!path && { candidates }) }
  save(chat)
}

export async function serveBuildDeleteCancel100(chat: Chat, { path }: Pick<FileAsk, 'path'>): Promise<void> {
  await postAssistant20(chat, builderSays(chat)('file.stays', { name: path ? boldName(path) : '' }))
}

/** Writes one file that was planned and never came, and sends it. False when there is no such file. */
export async function writeWantedFile59(chat: Chat, job: BuildJob | null, wanted: string): Promise<boolean> {
  const planned = job?.manifest?.map(({ path }) => path) ?? []
  const path = wanted && fileCalled(planned, wanted)
  if (!job || !path || has(job, path)) return false
  await write(chat, job, [path])
  return true
}

async function writeMissing(chat: Chat, job: BuildJob): Promise<void> {
  const paths = missingFiles(job)
  if (paths.length > 0) return write(chat, job, paths)
  const words = builderSays(chat)
  await postAssistant20(chat, `${words('file.noneMissing')} ${listOf(job, words)}`)
}

async function write(chat: Chat, job: BuildJob, paths: string[]): Promise<void> {
  if (!canJobContinue20(chat, job)) {
    await postAssistant20(chat, buildHold75(chat) ?? builderSays(chat)('stage.isOver'))
    return
  }
  if (!(await isOwnOrder(chat, job))) return
  letBegin(job)
  // The plan stays whole: after a reload the run would else take the rest for no part of the project.
  Object.assign(job, {
    retryOnly20: paths,
    failed: [],
    current: '',
    completionPosted: false,
    incompletePosted20: false,
  } satisfies BuildJob)
  const { ts } = await postAssistant20(chat, builderSays(chat)('file.writes', { names: namesOf(paths) }))
  void guard('Writing a missing file', () => finish(chat, job, paths, ts), undefined)
}

/** However long the run takes. Where it has told itself why there is no file, nothing is added. */
async function finish(chat: Chat, job: BuildJob, paths: string[], since: number): Promise<void> {
  await buildRunPass(chat.id)
  const [path] = paths
  if (paths.length !== 1 || !path || chat.buildJob !== job || job.stop) return
  const isTold = chat.messages.some(({ role, ts }) => role === 'assistant' && ts > since)
  if (has(job, path) || !isTold) await serveBuildFile(chat, job, { type: 'file', path, want: path })
}
