import { timesIn, wholeTime } from '#rules/asks/reminder-asks'

/** "No", said in the middle of a sentence: what follows puts the hour right. */
const slip =
  /(?<![\s,.;–—-])[\s,.;–—-]+(?:(?:ah|oh|ähm?|uh|eh|ehm|euh|hm|quatsch|warte|attends|espera|aspetta|no|nein|nee|non|não|anzi|aliás|actually|rather|or rather|sorry|scusa|perdón|pardon|desculpa|wait|i mean|make (?:it|that)|ich mein|ich meine|besser|lieber|doch lieber|quiero decir|digo|mejor|je veux dire|plutôt|volevo dire|meglio|quer dizer|melhor)[\s,.–—-]+)+/giu

/** "Tomorrow at 9 call the dentist, no, at 10": the same with the hour that is meant. The day stays where none is named. */
export function withMendedTime(text: string): string {
  const whole = text.replace(/(?<![\s.!])[\s.!]+$/, '')
  const [last] = [...whole.matchAll(slip)].slice(-1)
  if (!last) return text
  const before = whole.slice(0, last.index)
  const behind = whole.slice(last.index + last[0].length)
  const [old, ...others] = timesIn(before).filter(({ said }) => said.clock)
  if (!old || others.length > 0) return text
  // "At 6 to bring it to flat no 5" has a number of the house, and "at 6 no 5" an hour.
  if (/^\s+no\s+$/i.test(last[0]) && old.end < last.index) return text
  const was = before.slice(old.start, old.end)
  const day = dayOf(was)
  const bare = was.replace(day, '').trim()
  // "Actually 7" leaves out the "at".
  const lead = /^(?:(?:um|at|gegen|a las?|alle|às|à|vers) |\D*(?=\d))/iu.exec(bare)?.[0] ?? ''
  // "At 7, no 8, to feed the cat", "um drei, äh vier, an den Zahnarzt"
  const [said = ''] = /^(?:\d{1,2}(?:[:.]\d\d)?|\p{L}+)(?=$|\s*,|\s+to\s)/u.exec(behind) ?? []
  const isHour = /^\d/.test(said) || (said !== '' && wholeTime(lead + said)?.said.clock !== undefined)
  const [time] = isHour ? [{ start: 0, end: said.length, said: { clock: true } }] : timesIn(behind)
  if (time?.start !== 0 || !time.said.clock) return text
  const isWhole = Object.keys(time.said).some((name) => name !== 'clock' && name !== 'part')
  return [
    ...[before.slice(0, old.start), isWhole ? '' : day, before.slice(old.end), behind.slice(time.end)],
    (isHour ? lead : '') + behind.slice(0, time.end),
  ]
    .map((part) => part.replace(/^[\s,]+/, '').trim())
    .filter(Boolean)
    .join(' ')
}

/** "Tomorrow", in "tomorrow at 9". */
function dayOf(time: string): string {
  const words = time.split(/\s+/)
  for (let length = words.length - 1; length > 0; length -= 1) {
    for (const part of [words.slice(0, length), words.slice(-length)]) {
      const day = wholeTime(part.join(' '))
      if (day && !day.said.clock) return part.join(' ')
    }
  }
  return ''
}
