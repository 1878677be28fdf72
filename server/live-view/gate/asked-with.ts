import { sumIn } from '#rules/money'
import { speaksOfDeed } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import type { Sending } from '#rules/pages/read-request'
import { repeatedUnsaid } from '#rules/pages/sent-unsaid'
import { tell } from '#rules/pages/tell-sending'
import { hidden } from '#rules/pages/what-changed'
import { oneLine, shorten } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'
import { withSeenPrices } from './said-lines'

const mostSaid = 3

/** What the user reads in a question: what would be sent, and what the page says of it. */
export function askedWith(request: Sending, pressed: Press, news: readonly string[], words: string | undefined): Asked {
  const [around = ''] = withSeenPrices([pressed.around], pressed.shown ?? '')
  const known = tell(withoutWindow(request), { ...pressed, around })
  // A hidden line may be there to reassure the user, so it isn't told. A hidden price is.
  const there = [words, pressed.shown].join('\n').split('\n')
  const inSight = there.filter((line) => !line.includes(hidden)).join('\n')
  const unseen = there.filter((line) => line.includes(hidden)).join('\n')
  const isUnseen = (line: string) => !sumIn(line) && isIn(unseen, line) && !isIn(inSight, line)
  const shown = news.filter((line) => !isUnseen(line)).slice(0, mostSaid)
  // The name of the button is cut if it is long. Its end may have the price, so then the whole name stands below.
  const whole = known.label && oneLine(pressed.label) !== known.label ? [oneLine(pressed.label)] : []
  // The page may name its button otherwise than it draws it. If what is drawn speaks of a deed, it is told too.
  const [, drawn = ''] = /\[([^[\]\n]+) \{HERE\}\]/.exec(pressed.shown ?? '') ?? []
  if (speaksOfDeed(drawn) && !isIn([pressed.label, ...known.lines].join('\n'), drawn)) whole.push(oneLine(drawn))
  const short = (line: string) => shorten(line, 300)
  const lines = [...new Set([...whole.map(short), ...known.lines, ...shown.map(short)])]
  return { ...known, lines: [...lines, ...repeatedUnsaid(request, [known.label, ...lines])] }
}

/** Without the size of the window, which counters of clicks send along. */
const withoutWindow = (it: Sending): Sending =>
  it.way === 'beacon' ? { ...it, values: it.values.filter(([name]) => !/(?:width|height)$/i.test(name)) } : it
