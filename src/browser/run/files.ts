import { lvAct102 } from '#browser/run/act'
import { hasLeave } from '#browser/run/ask-for-leave'
import { isOnlySecond } from '#browser/run/ask-model'
import { browserSays } from '#browser/says'
import { lvLine5 } from '#browser/task/narration'
import { isOrderedFile } from '#browser/task/ordered-file'
import { chatOf, lvTaskSave5, type PlannedStep, type Run, type Snapshot } from '#browser/task/task-record'
import { lvUpload102 } from '#browser/workspace/file-field'
import type { BrowserTask } from '#chats/browser-cards'
import type { SentFile } from '#chats/messages/message-fields'
import { postAssistant20 } from '#chats/post'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { fmtBytes } from '#files/byte-size'
import { fileStore20 } from '#files/offers'
import { photoWithoutPlace } from '#photos/without-traces'
import { pause } from '#relay/deadline'
import { literal } from '#rules/language/literal'
import { base64Of } from '#rules/media/base64'
import { lvHost102 } from '#rules/pages/browser-address'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { cut, messageOf, oneLine, quoted } from '#rules/text'
import { type DownloadsListed, largestParked, type PageElement, type SavedFile } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'
import { permsLoad6 } from '#tools/permission-store'

/** What goes from the chat into a page, and from a page into the chat. Neither does without the user's leave. */

const most = { files: 3, bytes: largestParked }
const patience = { setting: 60_000, fetching: 60_000, loading: 120_000, betweenLooks: 500 }

/** A planner may name the files that the user has sent last. They stay on the device until one is put into a field. */
export function noteFiles(message: Message): void {
  const task = message.lvTask!
  const sent = filesSent(message).slice(0, most.files)
  if (sent.length === 0) return
  task.uploads76 = sent.map(({ name, size = 0 }) => ({ id: newId('file-'), name, bytes: size }))
}

function filesSent(message: Message): SentFile[] {
  return chatOf(message)?.messages.findLast(({ role, files }) => role === 'user' && files?.length)?.files ?? []
}

/** Puts a file of the user's into a field of the page. The answer is its name. */
export async function giveFile(
  task: BrowserTask,
  { uploadId = '' }: PlannedStep,
  field: PageElement | null,
  { message, run, page }: { message: Message; run: Run; page: Snapshot },
): Promise<string> {
  const wanted = task.uploads76?.find(({ id, name }) => id === uploadId || name === uploadId)
  const file = wanted && filesSent(message).find(({ name }) => name === wanted.name)
  if (!file) throw new Error('no attached file matches that uploadId')
  if (!field) throw new Error('the file input I planned to use is no longer on the page')
  const host = lvHost102(task.finalSnapUrl21 || task.url || '')
  const mayUpload = await hasLeave(message, run, 'upload', host, (words) =>
    words('question.upload', { file: quoted(file.name), host }),
  )
  if (!mayUpload) throw new Error('upload not allowed for this site')
  const content = await contentOf(file)
  if (!content) throw new Error('that file is no longer on this device: send it once more')
  const type = file.type || 'application/octet-stream'
  if (task.mcMode19) {
    // It goes from here into the page, and past the server. Many such fields are hidden, and have no place of their own.
    const isOnly = page.elements.filter((one) => one.type === 'file').length === 1 && field.type === 'file'
    const into = isOnly ? { selector: 'input[type=file]' } : { x: field.x, y: field.y }
    const deed = { action: 'dropfile', into, name: file.name, type, base64: content } as const
    await lvAct102(task, deed, { ms: patience.setting })
    return file.name
  }
  const parked = await lvUpload102(file.name, type, content).catch(() => null)
  if (!parked) throw new Error('the file did not attach to the input (the upload failed)')
  const deed = { action: 'setfile', element: field.i, uploadId: parked.id, name: file.name } as const
  const { set, reason } = await lvAct102(task, deed, { ms: patience.setting })
  if (set !== true) throw new Error(`the file did not attach to the input${reason ? ` (${reason})` : ''}`)
  return file.name
}

/** In Base64. Some kinds are kept whole; of the others there is their text, of pictures a copy. */
async function contentOf({ attachmentId20: id = '', dataUrl, type }: SentFile): Promise<string> {
  const whole = id ? await fileStore20.fileOf?.(id) : null
  if (whole) return contentOfBlob(whole)
  if (dataUrl?.startsWith('data:')) return contentOfBlob(await (await fetch(dataUrl)).blob())
  const isPlain = !type || /^text\/|json|xml|javascript/.test(type)
  const kept = id && isPlain ? await fileStore20.get(id) : null
  return kept ? contentOfBlob(new Blob([kept.text])) : ''
}

async function contentOfBlob(blob: Blob): Promise<string> {
  if (blob.size > most.bytes) throw new Error('that file is too large: up to 25 MB can be sent')
  return base64Of(await photoWithoutPlace(blob))
}

/** What the user has been asked about, and what was there before: each time a page sends a file, it is another one. */
const known = new Set<string>()
const keyOf = (sessionId: string | null | undefined, { url, name, at }: Listed) => `${sessionId} ${at} ${name} ${url}`
type Listed = DownloadsListed['downloads'][number]

/** Also before the page was loaded anew. */
const isBrought = ({ downloads76 = [] }: BrowserTask, { url, name, at }: SavedFile) =>
  downloads76.some((file) => file.url === url && file.name === name && file.at === at)

async function filesIn(task: BrowserTask): Promise<Listed[]> {
  const { downloads = [] } = await lvAct102(task, { action: 'downloads' })
  return downloads
}

/** For a task that begins in a page in which the user has been before. */
export async function passOverFiles(sessionId: string): Promise<void> {
  const files = await filesIn({ sessionId }).catch(() => [])
  for (const file of files) known.add(keyOf(sessionId, file))
}

/**
 * What the page has sent is brought into the chat, if the user wants it there. What is still on its way is waited for; a
 * large file may take longer, and the task goes on meanwhile. The answer is for the next plan.
 */
export async function lvDeliverDownloads76(task: BrowserTask, message: Message, run: Run): Promise<string> {
  if (task.mcMode19) return tellSaved(task, message, run)
  const end = Date.now() + patience.loading
  if (run.pageState?.downloading) lvLine5(message, 'Downloading…')
  while (run.pageState?.downloading && Date.now() < end && !run.stopped) {
    await pause(patience.betweenLooks, run.stop.signal).catch(() => undefined)
    run.pageState = (await lvAct102(task, { action: 'ping' }, { signal: run.stop.signal })).state
  }
  const told: string[] = []
  const files = run.pageState?.downloaded ? await filesIn(task) : []
  for (const file of files) {
    const key = keyOf(task.sessionId, file)
    if (file.state !== 'done' || known.has(key) || isBrought(task, file) || run.stopped) continue
    known.add(key)
    const line = await deliver(task, message, run, file, files)
    if (run.stopped) break
    lvLine5(message, line)
    told.push(line)
  }
  return told.join('\n')
}

/** In their own Chrome the files are theirs already, and only have to be told of. */
async function tellSaved(task: BrowserTask, message: Message, { pageState }: Run): Promise<string> {
  const isNew = (file: SavedFile) => file.at >= (task.startedAt ?? 0) && !isBrought(task, file)
  const files = pageState?.saved?.filter(isNew) ?? []
  if (files.length === 0) return ''
  task.downloads76 = [...(task.downloads76 ?? []), ...files]
  lvTaskSave5(message)
  const chat = chatOf(message)
  const lines = files.map(({ name }) => `Downloaded "${name}"`)
  for (const [at, { name }] of files.entries()) {
    lvLine5(message, lines[at]!)
    if (chat) await postAssistant20(chat, browserSays(task)('report.saved', { name: literal(quoted(name)) }))
  }
  return lines.join('\n')
}

async function deliver(
  task: BrowserTask,
  message: Message,
  run: Run,
  file: Listed,
  come: readonly Listed[],
): Promise<string> {
  const { url, name, at } = file
  const host = lvHost102(url)
  const isOrdered = async () => isOrderedFile(task, file, come) ?? (await seemsOrdered(message, run, file))
  if (
    !(await hasLeave(
      message,
      run,
      'download',
      host,
      (words) => words('question.download', { file: quoted(name) }),
      isOrdered,
    ))
  )
    return browserPermValue107(permsLoad6(), 'download', host) === 'deny'
      ? `Downloads from ${host || 'this site'} are not allowed, so I left "${name}" in the browser.`
      : `Without your yes, I left "${name}" in the browser.`
  try {
    const deed = { action: 'fetch-download', url, name } as const
    const { url: link, bytes, type } = await lvAct102(task, deed, { ms: patience.fetching })
    if (run.stopped) return ''
    task.downloads76 = [...(task.downloads76 ?? []), { name, url, bytes, at }]
    const chat = chatOf(message)
    if (chat) await handOver(chat, { name, link, bytes, type, said: task })
    lvTaskSave5(message)
    return `Downloaded "${name}"`
  } catch (error) {
    const isLarge = /too_large/i.test(messageOf(error))
    const why = isLarge ? 'it is too large to send this way' : 'the file could not be fetched'
    const size = file.bytes ? ` (${fmtBytes(file.bytes)})` : ''
    return `Downloaded "${name}"${size} but I could not bring it into the chat — ${why}.`
  }
}

/** As far as the model can tell that plans the task. */
async function seemsOrdered(message: Message, run: Run, { url, name, bytes }: Listed): Promise<boolean> {
  const chat = chatOf(message)
  if (!chat) return false
  const question = `The user has ordered this: “${cut(oneLine(message.lvTask!.instruction ?? ''), 200)}”. Meanwhile a web page has sent a file, whose name it has chosen itself:
${untrusted(`${cut(name, 100)} (${fmtBytes(bytes)}) from ${lvHost102(url)}`, 'page')}
First: is it rather an advertisement, a program or anything else that the user hasn’t asked for?
Second: is it the file that was ordered?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`
  return isOnlySecond({ chat, run }, question)
}

interface Brought {
  name: string
  link: string
  bytes: number
  type: string
  /** For the language in which they hear of it. */
  said: BrowserTask
}

/** A picture is shown, and any other file gets its card, with which it can be asked about as well. Both stay. */
async function handOver(chat: Chat, { name, link, bytes, type, said }: Brought): Promise<void> {
  const line = browserSays(said)('report.downloaded', { name: literal(quoted(name)) })
  const bring = async () => {
    if (bytes > most.bytes) return false
    const answer = await fetch(link, { signal: AbortSignal.timeout(patience.fetching) })
    if (!answer.ok) return false
    const blob = (await answer.blob()).slice(0, undefined, type)
    if (/^image\/(?:png|jpe?g|gif|webp|avif)$/.test(type) && late.postLocalImage724)
      await late.postLocalImage724(chat, { blob, name }, line)
    else await (await import('#files/changes/change-file')).fileEditDeliver51(chat, { blob, name, line })
    return true
  }
  if (await bring().catch(() => false)) return
  const content = browserSays(said)('report.kept', { name: literal(quoted(name)), size: fmtBytes(bytes), link })
  await postAssistant20(chat, content)
}
