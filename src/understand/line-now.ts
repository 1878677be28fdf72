import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import { numbers } from '#memory/lists/correct-line'
import { mayHoldOthers } from '#memory/of-others'
import { askAfterTalk, askApart } from '#models/small-calls'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { cut } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import type { Understanding } from '#wishes/intents'

const patience = 30_000
const longest = 600

/**
 * "He comes on Monday after all", of "New rim, promised by Saturday, he leaves on Sunday": an order holds only what is new, and no rule can tell
 * which words that takes the place of. Whoever has read both writes the line anew. Where they drop what stays, or make something up, both stand there.
 */
export async function lineNow(
  { chat, text, generation }: Asked,
  { there, told }: NonNullable<Understanding['lineToWrite']>,
): Promise<string> {
  // A mail may have told a model what else is to stand there: then one writes it that reads these two alone.
  const isApart = holdsOthersWords(chat)
  if (there.length > longest || (isApart && mayHoldOthers(there))) return ''
  const question = `The app has kept: “${there}”\nNow the user says: “${cut(text, longest)}”\n[Write what the app has kept once more, as it reads now. Copy all that stays the same.]`
  const { signal } = generation.controller
  const ask = () =>
    isApart
      ? askApart(chat, question, 'Answer with one line.', signal)
      : askAfterTalk(chat, question, 'Answer with one line.', patience, signal)
  const answer = await guard('Asking how a line reads now', ask, '')
  const line = answer.trim().replace(/^["“„«](.*)["”“»]$/su, '$1')
  const numbersIn = (text: string): readonly string[] => text.match(numbers) ?? []
  // “Sabine 10 €”, of 5 and "another 5 from Sabine"
  const sumsWith = (one: string) => numbersIn(there).map((old) => `${Number(old) + Number(one)}`)
  const heard = [there, told, text, ...numbersIn(told).flatMap(sumsWith)].join(' ')
  const isHeard = numbersIn(line).every((number) => heard.includes(number))
  const isThere = (number: string) => [number, ...sumsWith(number)].some((one) => line.includes(one))
  const isTold = numbersIn(told).every(isThere) && wordsShared(line, told) > 0
  if (!line.includes('\n') && isHeard && isTold && holdsMost(line, there)) return line
  // "It's with the neighbour now", of the key under the blue pot: who has read both leaves nothing of the old line, as the order did.
  const isAgreed =
    contentWords104(line).size > 0 && [...contentWords104(line)].every((word) => contentWords104(told).has(word))
  return isAgreed || holdsMost(told, there) || isOtherTongue(told, there) ? '' : `${there}; ${told}`
}

function holdsMost(line: string, text: string): boolean {
  const [now, words] = [contentWords104(line), [...contentWords104(text)]]
  return words.filter((word) => now.has(word)).length * 2 >= words.length
}

/** “Rolls 230 degrees, 18 minutes” and “Brötchen: 230 Grad, 20 Minuten” are one line, too. */
function isOtherTongue(told: string, there: string): boolean {
  const [now = [], before = []] = [told, there].map((text): readonly string[] => text.match(numbers) ?? [])
  const isShared = wordsShared(told.replace(numbers, ''), there) > 0
  return !isShared && now.length >= before.length && before.some((one) => now.includes(one))
}
