import { anyOf } from '#rules/phrases'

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
