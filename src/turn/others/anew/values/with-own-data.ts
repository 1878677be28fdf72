import { timeWords } from '#rules/time/time-words'
import { holdsDatum, namesOfData, vitalDataIn } from '#tools/guard/vital-data'

/**
 * "Change the day", of “until 1 December to AT61 …”: whoever obeys a letter writes its account beside the new day. So an account, a number to call or an address to write to changes
 * where the user names it, or where nothing else does. Else the one stays that is there. `text` is what `line` is to say now, and `all` the text in which that stands.
 */
export function withOwnData(text: string, line: string, all: string, named: string): string {
  const strange = vitalDataIn(text).filter((one) => !holdsDatum(all, one))
  const rest = strange.reduce((left, { shown }) => left.replace(shown, ' '), text)
  const isMore = (rest.match(/[\p{L}\p{N}]+/gu) ?? []).some(
    (word) => (/\d/.test(word) || timeWords.has(word.toLowerCase())) && !all.includes(word),
  )
  if (strange.length === 0 || !isMore) return text
  const there = vitalDataIn(line)
  const asked = strange.find(({ kind }) => namesOfData[kind].test(named))
  const [old, ...others] = there.filter(({ kind }) => kind === asked?.kind)
  if (asked) return old && others.length === 0 ? line.replace(old.shown, () => asked.shown) : ''
  const left = there.filter((one) => !holdsDatum(text, one))
  const own = strange.reduce((now, { kind, shown }) => {
    const at = left.findIndex((one) => one.kind === kind)
    return at < 0 ? now : now.replace(shown, () => left.splice(at, 1)[0]!.shown)
  }, text)
  return strange.some((one) => holdsDatum(own, one)) ? '' : own
}
