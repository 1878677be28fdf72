import type { Message } from '#core/records'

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
