import { isBuilding } from '#builder/job/lock'
import type { SentFile } from '#chats/messages/message-fields'
import { readWhose, type Whose } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { ofOthersNow } from '#chats/writing/composer'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Attachment } from '#files/attachment'
import { createOptions104 } from '#render/reply-options'
import type { Order } from '#talk/turn-record'
import { keepFiles } from '#turn/keep-sent-files'
import { isGesture } from '#turn/of-user'
import { turnSays } from '#turn/says'

/** Work under way that a paste may be meant for. */
export interface Thread {
  id: string
  /** Names it to the user. */
  label: string
  chatId: string
}

/** What the user is asked about before it is sent. The answer sends it, never itself. */
interface HeldPaste {
  text: string
  whose?: Whose
  /** Small copies: the saved state has no room for more. */
  files: SentFile[]
  options: { label: string; text: string; thread: Thread | null }[]
}

declare module '#core/records' {
  interface Chat {
    pendingPaste105?: HeldPaste
  }
}

export type PasteAnswer = { thread?: Thread | null; restate?: string } & (
  | { action: 'proceed' | 'hold' }
  | { action: 'resume'; text: string; whose: Whose; files: Attachment[] }
)

const mostThreads = 3

/** The files as they were attached, while the page lives. */
const wholeFiles = new WeakMap<HeldPaste, Attachment[]>()

/**
 * Says for which work a long paste or a screenshot is. Where several come into question the user is asked, and the
 * message waits for the answer.
 */
export function disambiguatePaste105(
  chat: Chat,
  text: string,
  files: Attachment[],
  whose: Whose = 'unknown',
): Promise<PasteAnswer> {
  return guard('Placing a paste', () => place(chat, { text, files, whose }), { action: 'proceed' })
}

type Pasted = Pick<Order, 'text' | 'whose' | 'files'>

async function place(chat: Chat, order: Pasted): Promise<PasteAnswer> {
  const { text, files } = order
  const held = chat.pendingPaste105
  const choice = held?.options.find((option) => option.text === text)
  if (held && choice) {
    delete chat.pendingPaste105
    const { thread } = choice
    const restate = thread ? restatement(thread, chat, 'paste.goesOn') : undefined
    const sent = { text: held.text, whose: readWhose(held.whose), files: wholeFiles.get(held) ?? held.files }
    return { action: 'resume', ...sent, thread, restate }
  }
  if (isGesture(text) || !looksPasted105(text, files)) return { action: 'proceed' }
  const threads = pasteCandidates105(chat)
  if (threads.length > 1) return hold(chat, order, threads)
  const [thread] = threads
  if (!thread) return { action: 'proceed' }
  const restate = restatement(thread, chat, 'paste.here')
  return { action: 'proceed', thread, restate }
}

/** The message runs where it was sent, so nothing may claim to go on in another chat. */
function restatement({ label, chatId }: Thread, chat: Chat, here: 'paste.goesOn' | 'paste.here'): string {
  return turnSays(chat)(chatId === chat.id ? here : 'paste.elsewhere', { label })
}

async function hold(chat: Chat, { text, whose, files }: Pasted, threads: Thread[]): Promise<PasteAnswer> {
  const says = turnSays(chat)
  const justHere = says('paste.justHere')
  const options = threads.map((thread) => ({ label: thread.label, text: thread.label, thread }))
  const held: HeldPaste = {
    text,
    whose: ofOthersNow(text, whose),
    files: [],
    options: [...options, { label: justHere, text: justHere, thread: null }],
  }
  chat.pendingPaste105 = held
  wholeFiles.set(held, [...files])
  await postAssistant20(chat, says('paste.question'), { options104: createOptions104(held.options).options104 })
  if (files.length > 0) void guard('Keeping the files of a paste', () => keepSmall(held, files), undefined)
  return { action: 'hold' }
}

async function keepSmall(held: HeldPaste, files: Attachment[]): Promise<void> {
  const kept: Partial<Message> = {}
  await keepFiles(kept, files, [])
  held.files = kept.files ?? []
  save()
}

const pictureName = /\.(?:png|jpe?g|gif|webp)$/i

export function looksPasted105(text: string, files: Attachment[]): boolean {
  const isPicture = ({ type, name }: Attachment) => type?.startsWith('image/') || pictureName.test(name)
  if (text.trim().length < 50 && files.some(isPicture)) return true
  return text.length > 500 || (text.length > 200 && text.split('\n').length > 5)
}

/** The nearest first: this chat's build, its project, then what is being built in other chats. */
export function pasteCandidates105(chat: Chat): Thread[] {
  const nameOf = ({ buildJob, title }: Chat) => buildJob?.projectName || title || 'build'
  const says = turnSays(chat)
  const threads: Thread[] = []
  if (isBuilding(chat)) {
    threads.push({
      id: `build:${chat.id}`,
      label: says('paste.build', { name: nameOf(chat), chat: '' }),
      chatId: chat.id,
    })
  }
  const project = chat.projectId && state.projects[chat.projectId]
  if (project) {
    threads.push({
      id: `project:${chat.projectId}`,
      label: says('paste.project', { name: project.name }),
      chatId: chat.id,
    })
  }
  for (const other of Object.values(state.chats)) {
    if (threads.length >= mostThreads) break
    if (other === chat || !isBuilding(other)) continue
    const label = says('paste.build', { name: nameOf(other), chat: other.title || '…' })
    threads.push({ id: `build:${other.id}`, label, chatId: other.id })
  }
  return threads
}
