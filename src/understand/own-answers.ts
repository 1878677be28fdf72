import { statedNow } from '#builder/plan/requirements'
import { canBuild } from '#builder/wishes'
import { askedLast, lastSaid } from '#chats/messages/latest-answer'
import { stillAsked } from '#chats/messages/still-asked'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { ReplyOption } from '#render/reply-options'
import { ordinalIn } from '#rules/asks/follow-ups'
import { bare } from '#rules/asks/order-words'
import { timesIn } from '#rules/asks/reminder-asks'
import { isSameOnDial } from '#rules/time/said-time'
import { placeNamed, saysYes } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'
import { is, said } from '#wishes/said'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** What the buttons below an answer send. The app has written it, so it needs no model to read it. */

const isGoal = (title: string) => state.goals104.list.some((goal) => goal.title === title)

const orders: readonly [pattern: RegExp, wish: (title: string, more: string) => Wish | null][] = [
  [
    /^Mark (.+) done$/,
    (goal) => (isGoal(goal) ? { intent: 'goal_action', goal104: { action: 'complete', goal } } : null),
  ],
  [
    /^Extend (.+) by a (week|month)$/,
    (goal, period) => (isGoal(goal) ? { intent: 'goal_action', goal104: { action: 'extend', goal, period } } : null),
  ],
]

/** Of the question that was asked last, also where others were answered since. */
const buttonsOf = (chat: Chat) =>
  stillAsked(chat, ({ options104 }) => options104 !== undefined)?.options104?.options ?? []

/** A button below the last answer says what its words stand for. */
function offered(text: string, chat: Chat): Wish | null {
  return (buttonsOf(chat).find((option) => option.text === text)?.order as Wish | undefined) ?? null
}

/** What the user had said when the order of a button was understood. */
export function saidFor(text: string, chat: Chat): string | undefined {
  return buttonsOf(chat).find((option) => option.text === text)?.said
}

/**
 * What a button would have sent whose words were typed instead, or which a plain yes means: "create it anyway", and the
 * name of the goal after "Which goal do you mean?"
 */
export function typedButton(text: string, chat: Chat): string | null {
  const buttons = buttonsOf(chat)
  if (buttons.some((button) => button.text === text)) return null
  const said = bare(text, true)
  const named = buttons.find(({ label }) => said && bare(label, true) === said) ?? thingNamed(text, buttons, chat)
  if (named) return named.text
  const last = askedLast(chat)
  const isAsked = last !== undefined && last.options104?.options === buttons
  return (isAsked && saysYes(text) && buttons.find(({ isYes }) => isYes)?.text) || null
}

/** "Tina" and "the Monday one", after "Which one do you mean?" Once something else was said, "the second" may be of that. */
function thingNamed(text: string, buttons: readonly ReplyOption[], chat: Chat): ReplyOption | undefined {
  const { options104, content = '' } = lastSaid(chat) ?? {}
  const isLast = options104?.options === buttons
  const isOpen = isLast || (!/[?？]\s*$/.test(content) && ordinalIn(text) === null)
  const isChoice = buttons.length > 1 && buttons.every(({ order, isYes }) => order !== undefined && !isYes)
  if (!isOpen || !isChoice) return undefined
  const labels = buttons.map(({ label }) => label)
  return buttons[placeNamed(labels, text) ?? placeOfHour(labels, text)]
}

/** "The 9 o'clock one", of "Walk the dog (today at 9:00 PM)" */
function placeOfHour(labels: readonly string[], text: string): number {
  const [time, ...more] = timesIn(text)
  const isPlain =
    time?.said.clock &&
    more.length === 0 &&
    said(text).pieces.every((piece) => is(piece, 'time', 'little', 'it', 'end'))
  if (!isPlain) return -1
  const isThen = (label: string) => timesIn(label).some((one) => isSameOnDial(one.said.clock, time.said.clock))
  return labels.filter(isThen).length === 1 ? labels.findIndex(isThen) : -1
}

/** An idea is described already, so it is built like anything that the user has said. */
export function orderToBuild(idea: string, chat: Chat): Wish {
  const [title = ''] = idea.split('\n')
  return { intent: 'build_request', what_user_wants: title, requirements: [statedNow(chat, 'purpose', idea)] }
}

export function ownAnswer(text: string, chat: Chat): Wish | null {
  const order = offered(text, chat)
  if (order) return order
  const [, idea] = /^Build this idea: (\S[\s\S]*)$/.exec(text) ?? []
  if (idea && canBuild()) return orderToBuild(idea, chat)

  for (const [pattern, wish] of orders) {
    const [, title, more = ''] = pattern.exec(text) ?? []
    if (title) return wish(title, more)
  }
  return null
}
