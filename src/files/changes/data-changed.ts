import { holdsOthersWords, wordsOfUser } from '#chats/others-words'
import type { EditOrder } from '#files/changes/ask-model'
import { filesSays } from '#files/says'
import { hostOf } from '#render/links'
import { literal } from '#rules/language/literal'
import { isWellKnown } from '#rules/pages/known-sites'
import { cut } from '#rules/text'
import { exchangedIn, isSameDatum } from '#tools/guard/exchanged-data'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'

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
  const strange = come.filter((one) => !gone.some(isSameDatum(one)) && !holdsDatum(typed, one))
  const lost = gone.filter((one) => !holdsDatum(fresh, one))
  const swaps = exchangedIn(strange, lost).map(({ here, missing }) =>
    says('edit.otherData', { here: literal(here), was: literal(missing) }),
  )
  const unsaid = (fresh.match(loaded) ?? []).map(hostOf).filter((site) => !isWellKnown(site) && !typed.includes(site))
  const sites = unsaid.length > 0 ? newAmong(unsaid, before, [...before, beside, ...others]) : []
  const isOfOthers = sites.length > 0 && holdsOthersWords(chat)
  return [
    ...swaps,
    isOfOthers && says('edit.newSite', { sites: literal([...new Set(sites)].slice(0, mostSites).join(', ')) }),
  ]
    .filter(Boolean)
    .join('\n\n')
}
const mostSites = 3
/** In letters: one word may have been exchanged in each line of a long list. */
const mostRead = 50_000

/** The sites that stand in what was `read`, and to which the file didn't go before. */
function newAmong(sites: readonly string[], before: readonly string[], read: readonly string[]): string[] {
  // What a comment names, no page has gone to yet.
  const there = before.join('\n').replace(/<!--[\s\S]*?-->|\/\*[\s\S]*?\*\//g, '')
  return sites.filter((site) => !there.includes(site) && read.some((text) => text.includes(site)))
}
const loaded = /https?:\/\/[\w.-]+/gi
