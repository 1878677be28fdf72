import { holdsOthersWords, wordsOfUser } from '#chats/others-words'
import type { EditOrder } from '#files/changes/ask-model'
import { filesSays } from '#files/says'
import { hostOf } from '#render/links'
import { literal } from '#rules/language/literal'
import { isWellKnown } from '#rules/pages/known-sites'
import { cut } from '#rules/text'
import { holdsDatum, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'

const kinds: readonly VitalDatum['kind'][] = ['account', 'phone', 'mail']
const mostTold = 3
const shownOf = (data: readonly string[]): string => literal([...new Set(data)].slice(0, mostTold).join(', '))

/**
 * "Correct the typos" – and the rent goes to another account, as the file itself has told the model. That stands among the lines that differ, where
 * nobody compares twenty digits. So what the user hasn't said is named. `others` is what else the model has read.
 */
export function dataChanged(
  before: readonly string[],
  after: readonly string[],
  { chat, request, beside = '' }: EditOrder,
  others: readonly string[] = [],
): string {
  const [was, now] = [new Set(before), new Set(after)]
  const gone = vitalDataIn(cut(before.filter((line) => !now.has(line)).join('\n'), mostRead))
  const fresh = cut(after.filter((line) => !was.has(line)).join('\n'), mostRead)
  const come = vitalDataIn(fresh)
  const typed = [...wordsOfUser(chat.messages), request].join('\n')
  const says = filesSays(chat)
  const swaps = kinds.flatMap((kind) => {
    const lost = gone.filter((one) => one.kind === kind && !holdsDatum(fresh, one))
    const strange = come.filter(
      (one) => one.kind === kind && !gone.some(({ plain }) => plain === one.plain) && !holdsDatum(typed, one),
    )
    const [here, there] = [strange, lost].map((data) => shownOf(data.map(({ shown }) => shown)))
    return here && there ? says('edit.otherData', { here, was: there }) : []
  })
  const unsaid = (fresh.match(loaded) ?? []).map(hostOf).filter((site) => !isWellKnown(site) && !typed.includes(site))
  const sites = unsaid.length > 0 ? newAmong(unsaid, before, [...before, beside, ...others]) : []
  const isOfOthers = sites.length > 0 && holdsOthersWords(chat)
  return [...swaps, isOfOthers && says('edit.newSite', { sites: shownOf(sites) })].filter(Boolean).join('\n\n')
}
/** In letters: one word may have been exchanged in each line of a long list. */
const mostRead = 50_000

/** The sites that stand in what was `read`, and to which the file didn't go before. */
function newAmong(sites: readonly string[], before: readonly string[], read: readonly string[]): string[] {
  // What a comment names, no page has gone to yet.
  const there = before.join('\n').replace(/<!--[\s\S]*?-->|\/\*[\s\S]*?\*\//g, '')
  return sites.filter((site) => !there.includes(site) && read.some((text) => text.includes(site)))
}
const loaded = /https?:\/\/[\w.-]+/gi
