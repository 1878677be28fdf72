import { timesIn } from '#rules/asks/reminder-asks'
import { type Asked, isWrittenAnew } from './model-server'

/** The same sentence always gets the same luck. */
export function luck(text: string, seed: number): number {
  let hash = 2166136261 ^ seed
  for (const letter of text) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619)
  hash ^= hash >>> 15
  hash = Math.imul(hash, 2246822519)
  hash ^= hash >>> 13
  return (hash >>> 0) / 2 ** 32
}

/** An order as a model writes it: the name of its block, and what stands in it. */
export interface Written {
  name: string
  body: string
}

const value: Record<string, (said: string) => string> = {
  // It was told to write the time in English.
  reminder: (said) => `${timesIn(said).length > 0 ? said : 'tomorrow 9:00'} | ${said}`,
  list: (said) => (/[?？]/.test(said) ? 'shopping | show' : `shopping | add | ${said}`),
  weather: () => '',
  open: (said) => /\S+\.\S+/.exec(said)?.[0] ?? said,
}

/** As a model fills a block that has not taken the trouble to think: with the message as it stands. */
export const filled = (name: string, said: string): Written => ({ name, body: value[name]?.(said) ?? said })

/** How often it does what: with the menu alone, and with the likely ones named right before the question. */
const kinds = {
  weak: { menu: { right: 0.4, false: 0.05 }, named: { right: 0.6, false: 0.2 } },
  mediocre: { menu: { right: 0.65, false: 0.03 }, named: { right: 0.8, false: 0.1 } },
  good: { menu: { right: 0.9, false: 0.01 }, named: { right: 0.95, false: 0.03 } },
}
export const odds = kinds[(process.env.KIND ?? 'mediocre') as keyof typeof kinds]

const prose = 'Sure! Here is an answer in plain words.'
const block = ({ name, body }: Written) => `\`\`\`${name}\n${body}\n\`\`\``
const namesIn = (text: string) => [...text.matchAll(/```(\w+)\n/g)].map(([, name]) => name!)

/**
 * Decides as a mediocre model of some four billion parameters does: mostly rightly, at times in prose or wrongly. It can
 * only order what it was told of.
 */
export function smallModel(
  { messages }: Pick<Asked, 'messages'>,
  text: string,
  orders: readonly Written[],
  seed: number = Number(process.env.SEED ?? 1),
): string {
  const last = String(messages.at(-1)?.content)
  const named = namesIn(last)
  const told = namesIn(messages.map(({ content }) => String(content)).join('\n'))
  if (
    /Answer in words now|Answer this alone|The app turns your reply into|\[The results above|TOOL (?:RESULTS|OUTPUT)|could not be looked up/.test(
      last,
    )
  )
    return prose
  const [, meant] = /\[You order: (\w+)/.exec(last) ?? []
  // It knows better what it has just read than what to do about it.
  if (meant) return orders.some(({ name }) => name === meant) === luck(text, seed + 700) < 0.95 ? 'Yes.' : 'No.'
  if (isWrittenAnew({ question: last }))
    return orders.length > 0 === luck(text, seed + 700) < 0.95 ? orders.map(block).join('\n') : 'none'
  // Each further question has a luck of its own.
  const throws = seed + (/\[(?:Nothing has been done yet|Done:)/.test(last) ? 300 : named.length > 3 ? 500 : 0)
  const [r, s, t] = [luck(text, throws), luck(text, throws + 1000), luck(text, throws + 2000)]
  const among = named.length > 0 ? named : told
  const any = block(filled(among[Math.floor(s * among.length)] ?? 'note', text))
  const done = /\[Done: (\w+)/.exec(last)?.[1]
  const asked = orders.toSpliced(done ? orders.findIndex(({ name }) => name === done) : orders.length, 1)
  if (done && asked.length === 0) return 'OK'
  const there = asked.filter(({ name }) => told.includes(name))
  const wants = there.length === 0 && asked.length > 0 && told.includes('more') ? [{ name: 'more', body: '' }] : there
  if (wants.length === 0) return r < odds[named.length > 0 ? 'named' : 'menu'].false ? any : prose
  const isNamed = wants.every(({ name }) => named.includes(name))
  // What was named wrongly leads it astray.
  const right = isNamed ? odds.named.right : odds.menu.right - (named.length > 0 ? 0.15 : 0)
  if (r < right) return wants.length > 1 && t < 0.35 ? block(wants[0]!) : wants.map(block).join('\n')
  if (r < right + (1 - right) * 0.2) return `${wants[0]!.name}: ${wants[0]!.body}`
  return r < right + (1 - right) * 0.75 ? prose : any
}
