import { withoutPasted } from '#chats/others-words'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { noteLearnt } from '#memory/background-notes'
import { addFact } from '#memory/facts'
import { maybeLearn } from '#memory/learn'

/** "/canvas" and the like are carried out on the device. */
export function isGesture(text: string): boolean {
  return /^\/\S/.test(text)
}

const tones: Record<string, string> = {
  blunt: 'Be blunt and direct while staying respectful.',
  blunter: 'Be blunt and direct while staying respectful.',
  direct: 'Answer directly and avoid unnecessary preamble.',
  concise: 'Keep replies concise and focused.',
  warm: 'Use a warm and encouraging tone.',
  formal: 'Use a formal, professional tone.',
  casual: 'Use a casual, conversational tone.',
}
const asksForTone = new RegExp(
  `^(?:for this chat[,: ]*)?(?:please\\s+)?(?:be|sound|answer|write)\\s+(?:a little\\s+)?(?:more\\s+)?(${Object.keys(tones).join('|')})\\b`,
  'i',
)

/** The instruction that a message such as "please be more concise" leaves for its chat. */
export function toneRequest(text: string): string | undefined {
  const word = asksForTone.exec(text.trim())?.[1]
  return word && tones[word.toLowerCase()]
}

/** A schedule or another chat may write in the user's name, and a web page may have told it what. */
export function isOfUser({ origin107 = 'user' }: Pick<Message, 'origin107'>): boolean {
  return origin107 === 'user'
}

/** Nothing of a temporary chat is learnt, nor what is to stay between the two. */
export async function learnFrom(chat: Chat, text: string, message: Message): Promise<void> {
  if (isTemporary(chat) || !isOfUser(message)) return
  // Its tables are a tenth of what the start would load.
  const { isPrivate } = await import('#wishes/private')
  if (isPrivate(text)) return
  maybeLearn(withoutPasted(message), chat)
  noteLearnt(chat, message)
}

const languageFact = 'Preferred language:'

/** Taken from the browser on the first turn, once for each device; nobody is asked. What was forgotten stays forgotten. */
export function rememberLanguage(): void {
  if (readDeviceText('vexora-voice-lang20') !== null) return
  if (state.facts.some((fact) => fact.startsWith(languageFact))) return
  const tag = navigator.language || 'en'
  const code = tag.split('-')[0]!
  const name = new Intl.DisplayNames(['en'], { type: 'language', fallback: 'code' }).of(code) ?? code
  addFact(`${languageFact} ${name}`)
  writeDeviceText('vexora-voice-lang20', tag)
}
