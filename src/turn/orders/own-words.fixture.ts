import { parseModelJson } from '#rules/answers/replies'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { isMostSaid, tellingIn } from '#turn/others/of-own-words'
import { deedOf, ordersIn } from '#wishes/blocks'

/** Orders as somebody writes them who has read nothing but the user's words: what stands elsewhere is left open. */
export function asUserSays(ordered: string, question: string): string {
  const own = question.slice(question.search(/^(?:Typed before|The app has asked|Message): /m))
  // "Ring the bank about the bond", of "ring them": its verb is the user's own.
  const verbSaid = (value: string) => {
    const [verb = ''] = value.match(/^\p{L}{3,}(?= )/u) ?? []
    return isTelling(verb) && isMostSaid(verb, question.slice(question.lastIndexOf('Message: '))) ? `${verb} ` : ''
  }
  const withGap = (value: string) => (value && !isMostSaid(value, own) ? `${verbSaid(value)}<it>` : value)
  const blocks = ordersIn(ordered).orders.map(({ wish, found }) => {
    const open = [...(wish.quotes?.(found) ?? []), 'site', wish.pointsTo]
    const told = Object.entries(found).map(([name, value = '']) => {
      if (name !== 'values') return [name, open.includes(name) ? withGap(value) : value]
      const given = Object.entries(recordOf(parseModelJson(value)))
      return [name, JSON.stringify(Object.fromEntries(given.map(([name, one]) => [name, withGap(textOf(one))])))]
    })
    return deedOf({ wish, found: Object.fromEntries(told), clause: '' }).block
  })
  return blocks.join('\n') || 'none'
}

/** "Die" in “die Wohnung” is no verb. */
const isTelling = (word: string) => tellingIn(word).length > 0

/** Which line of a question has most words of an order. */
export function closestTo(question: string, order: string): string {
  const words = order.toLowerCase().match(/[\p{L}\d]{3,}/gu) ?? []
  const lines = [...question.matchAll(/^(\d+)\. ([^(].*)$/gm)].map(([, number = '', line = '']) => ({
    number,
    shared: words.filter((word) => line.toLowerCase().includes(word)).length,
  }))
  const [best] = lines.toSorted((one, other) => other.shared - one.shared)
  return best?.shared ? `number ${best.number}` : 'none'
}
