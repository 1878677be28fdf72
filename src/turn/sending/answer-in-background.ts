import { lastSaid } from '#chats/messages/latest-answer'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { dropGeneration, runningGenerations } from '#core/running'
import { isTemporary } from '#core/temporary'
import type { Attachment } from '#files/attachment'
import { passagesFor } from '#files/for-model'
import { fileStore20 } from '#files/store'
import { backgroundAsk, wantsAgain } from '#rules/asks/background-asks'
import { extractUrls } from '#rules/pages/urls'
import { cut, oneLine } from '#rules/text'
import type { Submitted } from '#schedule/background-jobs'
import { offerPush } from '#schedule/push-offer'
import { markSendState20 } from '#talk/send-label'
import type { PreparedTurn } from '#talk/turn-record'
import { reachOf } from '#turn/others/what-models-may-reach'
import { turnSays } from '#turn/says'

type Begun = 'started' | 'waits' | 'opens' | 'failed' | 'noPage' | 'noPrompt' | 'noQuestion' | 'temporary'

/** The very words that are offered when the user's own Chrome has gone. */
const wantsCloud = /^["“]?(?:finish|continue) in the cloud\.?["”]?$/i

/** "/background …", or the same in words: the relay does it while the app is closed. False for every other message. */
export async function runBackgroundGesture(turn: PreparedTurn): Promise<boolean> {
  const { chat, message, readable } = turn
  const says = turnSays(chat)
  const failed = lastSaid(chat)?.failedJob
  if (failed && wantsAgain(turn.text)) {
    const begun = outcomeOf(await late.VexoJobs20?.restartJob(failed, chat.id))
    await postAssistant20(chat, says(`background.${begun}`))
    return true
  }
  if (wantsCloud.test(turn.text.trim()) && (await late.goOnInCloud?.(chat.id))) {
    await postAssistant20(chat, says('background.cloud'))
    return true
  }
  const ask = backgroundAsk(turn.text)
  if (!ask) return false
  const [file] = readable
  const before = ask.prompt || file ? undefined : questionBefore(chat, message)
  const prompt = ask.prompt || before?.content || ''
  const begun = await begin(chat, ask.choice, { prompt, file, asked: before ?? message })
  await postAssistant20(chat, says(`background.${begun}`))
  if (begun !== 'started' && begun !== 'waits') return true
  if (before) leaveToRelay(chat, before)
  offerPush(turn.text)
  return true
}

/** The same, where a model has understood that it is wanted. What is said of it. */
export async function askInBackground(prompt: string, chat: Chat): Promise<string> {
  const asked = chat.messages.findLast(({ role }) => role === 'user') ?? null
  const begun = await begin(chat, '', { prompt, file: undefined, asked })
  if (begun === 'started' || begun === 'waits') offerPush(asked?.content ?? '')
  return turnSays(chat)(`background.${begun}`)
}

interface Wanted {
  prompt: string
  file: Attachment | undefined
  /** The message that holds the question. */
  asked: Message | null
}

async function begin(chat: Chat, choice: string, { prompt, file, asked }: Wanted): Promise<Begun> {
  if (isTemporary(chat)) return 'temporary'
  if (choice === 'browse') return browse(chat, prompt)
  if (!prompt) return file ? 'noQuestion' : 'noPrompt'
  if (choice === 'build') return submit('build', { prompt }, chat)
  if (file) return submit('file', await questionOn(file, prompt), chat)
  return submit('research', await research(chat, asked, prompt), chat)
}

async function submit(type: string, payload: Record<string, unknown>, chat: Chat): Promise<Begun> {
  return outcomeOf(await late.VexoJobs20?.submitBackgroundJob(type, payload, chat.id))
}

function outcomeOf(submitted: Submitted | undefined): Begun {
  if (!submitted || 'error' in submitted) return 'failed'
  return 'queued' in submitted ? 'waits' : 'started'
}

async function browse(chat: Chat, prompt: string): Promise<Begun> {
  const [address = '', ...more] = prompt.trim().split(/\s+/)
  if (!/^https?:\/\//i.test(address)) return 'noPage'
  // Whoever wants to know something about it gets an answer, also while the app is closed.
  if (more.length > 0) return submit('research', { prompt, search: true }, chat)
  const steps = [
    { id: 'navigate', action: 'navigate', url: address },
    { id: 'test', action: 'test' },
  ]
  return (await late.startLongJob45(address, steps, address, chat.id)) ? 'opens' : 'failed'
}

const longestFile = 40_000

async function questionOn(file: Attachment, question: string): Promise<Record<string, unknown>> {
  const { attachmentId20: id, name } = file
  const stored = id ? await fileStore20.ensure(id) : null
  const text = stored?.text || file.zipText || file.text || ''
  return { filename: name || 'file', content: await passagesFor(text, question, longestFile), question }
}

/** So many letters of it the server searches for. */
const searchedFor = 200

async function research(chat: Chat, message: Message | null, prompt: string): Promise<Record<string, unknown>> {
  const { mayRead, maySearch } = reachOf({ chat, message, text: prompt }, '')
  // The server opens the addresses that it is given, and by one in a mail it may agree to something.
  const closed = extractUrls(prompt).filter((url) => !mayRead(url))
  const told = closed.reduce((text, url) => text.replaceAll(url, url.replace(/^https?:\/\//i, '')), prompt)
  // Words that hold a secret are not searched for.
  const search =
    maySearch(cut(oneLine(told), searchedFor)) &&
    (await late.permAsk6?.('websearch', '', prompt, undefined, { shared: prompt, chatId: chat.id }))
  return { prompt: told, search: search === true, talk: talkBefore(chat, message) }
}

const longestTalk = 12_000

/** What a question such as "And in Vienna?" goes on from. */
function talkBefore(chat: Chat, message: Message | null): { role: string; content: string }[] {
  const before = messagesBefore(chat, message).slice(-8)
  let room = longestTalk
  const fits = before.toReversed().filter(({ content }) => {
    room -= content.length
    return room >= 0
  })
  return fits.toReversed().map(({ role, content }) => ({ role, content }))
}

function messagesBefore({ messages }: Chat, message: Message | null): Message[] {
  const place = message ? messages.indexOf(message) : messages.length
  return messages
    .slice(0, Math.max(0, place))
    .filter(({ content, failure, hidden71, narration76 }) => content && !failure && !hidden71 && !narration76)
}

/** "Answer this in the background" may mean what was asked just now. */
function questionBefore(chat: Chat, message: Message | null): Message | undefined {
  const asked = messagesBefore(chat, message).findLast(({ role }) => role === 'user')
  return asked && !backgroundAsk(asked.content) ? asked : undefined
}

/** It may be being answered here. One answer is enough, and a slow model makes one at a time. */
function leaveToRelay(chat: Chat, question: Message): void {
  const running = runningGenerations().find(({ messageId20 }) => messageId20 && messageId20 === question.id20)
  if (!running) return
  dropGeneration(running)
  markSendState20(chat, question)
}
