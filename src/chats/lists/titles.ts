import { holdsOthersWords, isSentence } from '#chats/others-words'
import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { promptSheet176 } from '#kit/dialogs'
import { intentTextOf } from '#rules/asks/turn-text'
import { cut, oneLine, shortenTitle, withoutMarks } from '#rules/text'

export const longestTitle = 60
const mostOfMessage = 64
const mostUntitled = 3

/** A new chat is called by its first words, until a model names it after the first answer (`withTitle`). */
export function nameByMessage(chat: Chat, text: string): void {
  if (isTemporary(chat) || !['New Chat', 'New Build', 'Imagine'].includes(chat.title)) return
  chat.title = firstWords(text) || 'Untitled chat'
}

function firstWords(message: string): string {
  // Code says little in a title, unless there is nothing else.
  const text = intentTextOf(message).trim() || message
  const line = withoutMarks(text.replace(/^\/(?:image|video)\s+/i, ''))
  return shortenTitle(oneLine(line), mostOfMessage)
}

/** Nobody has given it a better name yet. */
function isCalledByWords({ title, messages }: Chat): boolean {
  const first = messages.find(({ role }) => role === 'user')
  return first !== undefined && title === firstWords(first.content)
}

/** What a longer talk is about can't be told from its latest exchange, and its user knows it by its first words. */
export function lacksTitle(chat: Chat): boolean {
  return isCalledByWords(chat) && chat.messages.filter(({ role }) => role === 'user').length <= mostUntitled
}

/**
 * The question for next messages (`turn/suggestions.ts`) also names a new chat: another one would keep a model busy that
 * serves one at a time.
 */
export const withTitle = `Also give the conversation a title of 2 to 5 words, in the language of the USER. Reply with ONLY a JSON object, like {"title": "…", "next": ["Add a login page", "Make it darker", "How do I run it?"]}. If no sensible follow-up exists, "next" is [].`

export async function renameChat(id: string): Promise<void> {
  const asked = state.chats[id]
  if (!asked) return
  const typed = await promptSheet176('Rename chat', {
    initial: asked.title,
    placeholder: 'Chat name',
    confirmLabel: 'Save',
    maxlength: longestTitle,
    ariaLabel: 'Chat name',
  })
  const title = cut(typed?.trim() ?? '', longestTitle)
  const chat = state.chats[id]
  if (!title || !chat) return
  chat.title = title
  chat.updated = Date.now()
  save()
}

/** A chat that began without words, with a file or a picture, is named by a model after its first text. */
export async function maybeAutoTitleR6(chat: Chat, text: string): Promise<void> {
  const { auxCall79, titlePrompt } = late
  const { title } = chat
  if (!auxCall79 || !titlePrompt || isTemporary(chat) || (title && title !== 'Untitled chat')) return
  const system = 'You write short chat titles. Reply with only the title.'
  const ask = async () => {
    const prompt = await titlePrompt(text)
    return inQuiet('Naming a chat', (stop) => auxCall79(prompt, system, { timeoutMs: 20_000, purpose: 'title', stop }))
  }
  const answer = await guard('Naming a chat', ask, '')
  if (answer) await giveTitle(chat, title, answer)
}

/**
 * What a model would call it, unless somebody has named it meanwhile. Over a mail "Account closed, call 0900 …" would stand as the
 * app's own word, and so would "Lake Bank 0900 …".
 */
export async function giveTitle(chat: Chat, before: string, answer: string): Promise<void> {
  if (holdsOthersWords(chat) && (isSentence(answer, chat) || (await leadsToSomebody(answer)))) return
  if (answer.trim() && (await late.titleRaceGuard?.(chat, before, answer))?.ok) save(chat)
}

/** Whom to call, to pay or to visit. */
async function leadsToSomebody(title: string): Promise<boolean> {
  const { sitesNamed, vitalDataIn } = await import('#tools/guard/vital-data')
  return vitalDataIn(title).length + sitesNamed(title).length > 0
}
