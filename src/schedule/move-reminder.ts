import { isJustLater, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { inAWhile } from '#schedule/correct-last-reminder'
import { reminderNamed } from '#schedule/reminders-here'
import { newTimeTold } from '#schedule/time-put-right'
import { nameOf, remindersCalled } from '#schedule/which-reminder'
import { saying, sayingOf } from '#wishes/patterns'
import { says } from '#wishes/said'
import type { Found } from '#wishes/wish'

export function newTimeIn({ what = '', move, later }: Found, hasCome: boolean): { name: string; when: string } | null {
  if (move) return moved(what, move)
  if (!later) return null
  return !what && hasCome && isJustLater(later) ? { name: '', when: inAWhile } : moved(`${what} ${later}`)
}

/** "By two hours", "back another hour" */
const byHowMuch = new RegExp(
  `^(?:(?:${sayingOf('byAmount')})\\s|d['’]\\s?)(?:(${sayingOf('oneMoreOf')})\\s)?(.+)$`,
  'iu',
)

/** Of "the dentist to Tuesday", the name and the new time. Where another time is left over, a model reads it. */
export function moved(said: string, verb = ''): { name: string; when: string } | null {
  const found = movedTo(said.replace(just, ' '), says(verb, 'putOff'))
  return found && timesIn(found.name).length === 0 && !/\d$/.test(found.name) ? found : null
}
const just = new RegExp(
  `,?\\s+(?:${sayingOf('onlyThen')})\\s+(?:(?:${sayingOf('forThen')})\\s+)?(?=\\p{L}+[^\\p{L}\\d]*$)`,
  'iu',
)

function movedTo(what: string, isPutOff: boolean): { name: string; when: string } | null {
  for (const { index } of what.matchAll(/(?<!\S)(?=\S)|(?<=\p{Script=Han})(?=\p{Script=Han})/gu)) {
    const rest = what.slice(index)
    const [, more, amount = ''] = byHowMuch.exec(rest) ?? []
    const span = more && !wholeTime(amount) ? `an ${amount}` : amount
    // "Push it back two hours" counts from its hour, and not from now.
    if (wholeTime(span)?.said.fromNow) return { name: nameOf(what.slice(0, index)), when: `${span} later` }
    // "Postpone it an hour", and not "make it an hour"
    if (isPutOff && /^(?!in\s)\S+\s\S+$/i.test(rest) && wholeTime(rest)?.said.fromNow)
      return { name: nameOf(what.slice(0, index)), when: `${rest} later` }
    // "À 22h" is an hour, and "22h" alone a span.
    const when = wholeTime(rest) ? rest : rest.replace(toTime, '')
    if (wholeTime(when) || shiftOf(when)) return { name: nameOf(what.slice(0, index)), when }
  }
  return null
}

const toTime = new RegExp(`^(?:${sayingOf('toTime')})\\s`, 'iu')

/** "Push it to 11, just tonight" */
export const onlyOnce: RegExp = saying('justOnce')

/** What has got another time is still to come, though a weak model would delete it. */
export function asMoved(found: Found, clause: string): Found {
  const [one, ...others] = found.way === 'delete' ? remindersCalled(nameOf(found.what)) : []
  const time = one && others.length === 0 ? newTimeTold(clause, reminderNamed(one.id)?.nextTs) : null
  return time ? { ...found, way: 'move', time } : found
}
