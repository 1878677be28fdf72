import { stretches } from '#rules/answers/fences'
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
  /^\s*(?:(?:good (?:morning|afternoon|evening|day)|hello|hi|hey|guten (?:morgen|tag|abend)|hallo|servus|buenos días|buenas(?: tardes| noches)?|hola|bonjour|bonsoir|salut|coucou|ciao|buongiorno|buonasera|olá|oi|bom dia|boa tarde|boa noite|早上好|下午好|晚上好|你好|您好)(?: (?:there|again|vexora|vexo))?\s*[,.!，。！]+\s*)+(?=\S)/i

/** "Good morning, what's the weather?" asks for no weather in a town called Good. */
export function withoutGreeting(text: string): string {
  return text.replace(greeting, '')
}
