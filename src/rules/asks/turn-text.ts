import { stretches } from '#rules/answers/fences'
import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

const short = 2000

/**
 * The words to look for intentions in. Code in a message is material, and in a long paste the wish stands at one of its
 * ends.
 */
export function intentTextOf(text: string): string {
  const own = stretches(textOf(text))
    .map((stretch) => (stretch.fenced ? ' ' : stretch.text))
    .join('')
  return own.length <= short ? own : `${own.slice(0, 500)}\n${own.slice(-300)}`.trim()
}

const greeting =
  /^\s*(?:(?:good (?:morning|afternoon|evening|day)|hello|hi|hey|guten (?:morgen|tag|abend)|hallo|servus|buenos días|buenas(?: tardes| noches)?|hola|bonjour|bonsoir|salut|早上好|下午好|晚上好|你好|您好)(?: (?:there|again|vexora|vexo))?\s*[,.!，。！]+\s*)+(?=\S)/i

/** "Good morning, what's the weather?" asks for no weather in a town called Good. */
export function withoutGreeting(text: string): string {
  return text.replace(greeting, '')
}

const begs =
  anyOf(`please, pls, plz, kindly, hey, ok, okay, can you, could you, can u, could u, would you, will you, would you mind, i want you to, i want to,
  i'd like you to, i'd like to, i would like you to, i would like to, bitte, kannst du, könntest du, würdest du, magst du, ich möchte, ich will,
  por favor, porfa, puedes, podrías, quiero, s'il te plaît, s'il te plait, stp, tu peux, peux-tu, pourrais-tu, je veux, per favore, puoi, potresti,
  vorrei, pode, podes, poderia, quero`).source
const lead = new RegExp(`^(?:(?:${begs})(?!\\p{L})[\\s,]*)+`, 'iu')
const tail =
  /(?:[\s,]+(?:please|pls|plz|thanks|thank you|thx|bitte|danke|por favor|gracias|s'il te plaît|merci|per favore|grazie|obrigado|obrigada))+(?=[\s.!]*$)/iu

/** "Pls save …" and "Could you save …, thanks" want the same as "Save …": who reads orders by their words gets them so. */
export function withoutPoliteness(text: string): string {
  const plain = text.trim().replaceAll('’', "'")
  return plain.replace(lead, '').replace(tail, '') || plain
}
