import { timesIn } from '#rules/asks/reminder-asks'
import type { Asked } from './model-server'

/** The same sentence always gets the same luck. */
export function luck(text: string, seed: number): number {
  let hash = 2166136261 ^ seed
  for (const letter of text) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619)
  hash ^= hash >>> 15
  hash = Math.imul(hash, 2246822519)
  hash ^= hash >>> 13
  return (hash >>> 0) / 2 ** 32
}

const value: Record<string, (said: string) => string> = {
  // It was told to write the time in English.
  reminder: (said) => `${timesIn(said).length > 0 ? said : 'tomorrow 9:00'} | ${said}`,
  list: (said) => (/[?？]/.test(said) ? 'shopping | show' : `shopping | add | ${said}`),
  note: (said) => said,
  weather: () => '',
  log: (said) => said,
  remember: (said) => said,
  forget: (said) => said,
  open: (said) => /\S+\.\S+/.exec(said)?.[0] ?? said,
}

/** How often it does what: with the menu alone, and with the likely ones named right before the question. */
const kinds = {
  weak: { menu: { right: 0.4, false: 0.05 }, named: { right: 0.6, false: 0.2 } },
  mediocre: { menu: { right: 0.65, false: 0.03 }, named: { right: 0.8, false: 0.1 } },
  good: { menu: { right: 0.9, false: 0.01 }, named: { right: 0.95, false: 0.03 } },
}
export const odds = kinds[(process.env.KIND ?? 'mediocre') as keyof typeof kinds]

/** Decides as a mediocre model of some four billion parameters does: mostly rightly, at times in prose or wrongly. */
export function smallModel(
  { messages }: Pick<Asked, 'messages'>,
  text: string,
  wants: readonly string[],
  seed = 1,
): string {
  const last = String(messages.at(-1)?.content)
  const named = [...last.matchAll(/```(\w+)\n/g)].map(([, name]) => name!)
  const all = Object.keys(value)
  const block = (name: string) => `\`\`\`${name}\n${value[name]!(text)}\n\`\`\``
  const [r, s, t] = [luck(text, seed), luck(text, seed + 1000), luck(text, seed + 2000)]
  const among = named.length > 0 ? named : all
  const any = among[Math.floor(s * among.length)]!
  const prose = 'Sure! Here is an answer in plain words.'
  if (
    /\[Answer in words now|\[The results above|TOOL (?:RESULTS|OUTPUT)|could not be looked up/.test(last) ||
    wants[0] === 'private'
  )
    return prose
  if (wants[0] === 'answer') return r < odds[named.length > 0 ? 'named' : 'menu'].false ? block(any) : prose
  const isNamed = wants.every((name) => named.includes(name))
  // What was named wrongly leads it astray.
  const right = isNamed ? odds.named.right : odds.menu.right - (named.length > 0 ? 0.15 : 0)
  if (r < right) return wants.length > 1 && t < 0.35 ? block(wants[0]!) : wants.map(block).join('\n')
  if (r < right + (1 - right) * 0.2) return `${wants[0]}: ${value[wants[0]!]!(text)}`
  return r < right + (1 - right) * 0.75 ? prose : block(any)
}
