import { anyOf } from '#rules/phrases'

/** What is only polite, in each language. Whoever reads orders by their words gets them without it. */
const polite: Readonly<Record<string, Readonly<Record<'could' | 'begs' | 'wants' | 'thanks', string>>>> = {
  en: {
    could: `can you, could you, would you, will you, can u, could u, would u, would you mind, i want you to, i'd like you to, i would like you to`,
    begs: 'please, pls, plz, kindly',
    wants: `i want to, i'd like to, i would like to`,
    thanks: 'thanks, thank you, thx, ty',
  },
  de: {
    could: 'kannst du, könntest du, würdest du, magst du',
    begs: 'bitte',
    wants: 'ich möchte, ich will',
    thanks: 'danke',
  },
  es: { could: 'puedes, podrías', begs: 'por favor, porfa', wants: 'quiero', thanks: 'gracias' },
  fr: {
    could: 'tu peux, peux-tu, pourrais-tu',
    begs: `s'il te plaît, s'il vous plaît, stp`,
    wants: 'je veux',
    thanks: 'merci',
  },
  it: { could: 'puoi, potresti', begs: 'per favore', wants: 'vorrei', thanks: 'grazie' },
  pt: { could: 'pode, podes, poderia', begs: 'por favor', wants: 'quero', thanks: 'obrigado, obrigada' },
}
const all = (...kinds: readonly (keyof (typeof polite)[string])[]) =>
  plainly(kinds.flatMap((kind) => Object.values(polite).map((words) => words[kind])).join(', '))

/** Phones leave out much of it, or write apostrophes of their own. Each letter keeps its place. */
function plainly(text: string): string {
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC').replaceAll('’', "'")
  return plain.length === text.length ? plain : text
}

const before = (words: string) =>
  new RegExp(`^(?:(?:${anyOf(`hey, ok, okay, ${words}`).source}(?!\\p{L})|[¿¡]|[请請]|帮我|幫我)[\\s,，]*)+`, 'iu')
const lead = before(all('could', 'begs'))
const wish = before(all('could', 'begs', 'wants'))
/** "Please" and its like, as a part of a larger pattern. */
export const begs: string = anyOf(all('begs')).source
/** "Can you save it?" is an order, and its mark belongs to no address or name in it. */
const asks = anyOf(all('could'), 'iu')
/** "How do you say thank you" speaks of the words themselves. */
const spoken =
  '(?:say|says|saying|said|mean|means|translate|write|spell|called|words?|a|an|the|my|your|of|for|with|in|to|and|or|sagen|sagt|heißt|schreibe?|wort|ein|das|decir|dice|dire|dit|dis|mot|dizer|diz|parola)'
const tail = new RegExp(
  `(?<!(?<!\\p{L})${spoken}|[\\s,，])(?:[\\s,]+(?:${anyOf(all('begs', 'thanks')).source})|[\\s,，]*(?:谢谢|謝謝))+(?=[\\s.!?]*$)`,
  'iu',
)

/** "Pls save …" and "Could you save …, thanks?" want the same as "Save …". */
export const withoutPoliteness = (text: string): string => without(lead, text)

/** Also "I want to save …", which elsewhere may tell of a goal. */
export const withoutWish = (text: string): string => without(wish, text)

function without(beginning: RegExp, text: string): string {
  const whole = text.trim()
  const plain = plainly(whole)
  const start = beginning.exec(plain)?.[0] ?? ''
  const end = tail.exec(plain)
  const [from, to] = end ? [end.index, end.index + end[0].length] : [whole.length, whole.length]
  const order = whole.slice(start.length, Math.max(start.length, from)) + whole.slice(to)
  // Behind a colon stands a question of its own.
  const isOrder = asks.test(start) && !/:\s/.test(order)
  return (isOrder ? order.replace(/\?\s*$/, '') : order).trim() || whole
}
