import type { Desk } from '../desks'
import type { RequestGate } from './request-gate'

/**
 * In milliseconds. After so long in which nobody has pressed anything in a page, it does what was just pressed in another one of its site. It may take its
 * time with that, as long as the press itself has sent nothing.
 */
const patience = { untouched: 20_000, sent: 10_000, silent: 60_000 }

type Tab = Pick<Desk, 'isLoading' | 'pressedAt'> & { gate: Pick<RequestGate, 'sent'> }

/** With many sites one tab speaks for all that are open. `others` are those of the same site. */
export function speaksFor<One extends Tab>(own: One, others: readonly One[], now: number): One {
  if (own.isLoading || now - own.pressedAt < patience.untouched) return own
  const isWaiting = ({ gate, pressedAt }: One) =>
    now - pressedAt < (gate.sent().length > 0 ? patience.sent : patience.silent)
  return others.filter(isWaiting).sort((one, other) => other.pressedAt - one.pressedAt)[0] ?? own
}
