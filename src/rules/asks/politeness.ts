import { anyOf } from '#rules/phrases'

const begs =
  anyOf(`please, pls, plz, kindly, hey, ok, okay, can you, could you, would you, will you, can u, could u, would u, would you mind,
  i want you to, i'd like you to, i would like you to, bitte, kannst du, könntest du, würdest du, magst du, por favor, porfa, puedes, podrías,
  s'il te plaît, s'il te plait, stp, tu peux, peux-tu, pourrais-tu, per favore, puoi, potresti, pode, podes, poderia`).source
const wants = anyOf(
  `i want to, i'd like to, i would like to, ich möchte, ich will, quiero, je veux, vorrei, quero`,
).source
const lead = new RegExp(`^(?:(?:${begs})(?!\\p{L})[\\s,]*)+`, 'iu')
const wish = new RegExp(`^(?:(?:${begs}|${wants})(?!\\p{L})[\\s,]*)+`, 'iu')
/** "Can you save it?" is an order, and its mark belongs to no address or name in it. */
const asks =
  /(?<!\p{L})(?:[ck]an|could|would|will|kannst|könntest|würdest|magst|puedes|podrías|peux|pourrais|puoi|potresti|podes?|poderia)(?!\p{L})/iu
/** "How do you say thank you" speaks of the words themselves. */
const spoken =
  '(?:say|says|saying|said|mean|means|translate|write|spell|called|words?|a|an|the|my|your|of|for|with|in|to|and|or|sagen|sagt|heißt|schreibe?|wort|ein|das|decir|dice|dire|dit|dis|mot|dizer|diz|parola)'
const tail = new RegExp(
  `(?<!(?<!\\p{L})${spoken})(?:[\\s,]+(?:please|pls|plz|thanks|thank you|thx|ty|bitte|danke|por favor|gracias|s'il te plaît|s'il te plait|stp|merci|per favore|grazie|obrigado|obrigada))+(?=[\\s.!?]*$)`,
  'iu',
)

/** "Pls save …" and "Could you save …, thanks?" want the same as "Save …": who reads orders by their words gets them so. */
export const withoutPoliteness = (text: string): string => without(lead, text)

/** Also "I want to save …", which elsewhere may tell of a goal. */
export const withoutWish = (text: string): string => without(wish, text)

function without(beginning: RegExp, text: string): string {
  const whole = text.trim()
  // Phones write their own apostrophes. What is left keeps them.
  const plain = whole.replaceAll('’', "'")
  const start = beginning.exec(plain)?.[0] ?? ''
  const end = tail.exec(plain)
  const [from, to] = end ? [end.index, end.index + end[0].length] : [whole.length, whole.length]
  const order = whole.slice(start.length, Math.max(start.length, from)) + whole.slice(to)
  // Behind a colon stands a question of its own.
  const isOrder = asks.test(start) && !/:\s/.test(order)
  return (isOrder ? order.replace(/\?\s*$/, '') : order).trim() || whole
}
