import { statedNow } from '#builder/plan/requirements'
import { canBuild } from '#builder/wishes'
import { askedLast, lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { bare } from '#rules/asks/order-words'
import { saysYes } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** What the buttons below an answer send. The app has written it, so it needs no model to read it. */

/** Which field of an understanding names the record. */
const naming = {
  goal_action: ['goal104', 'goal'],
  tracked_action: ['tracked104', 'item'],
  idea_action: ['idea105', 'idea'],
  note_action: ['note105', 'note'],
  meeting_action: ['meeting105', 'meeting'],
  log_action: ['life98', 'what'],
} as const

const choice = /^([\s\S]+) — I mean "([\s\S]+)"$/

/** The message before it is carried out, with the record that was chosen. */
function chosen(text: string, { messages, conv20 }: Chat): Wish | null {
  const [, message, title] = choice.exec(text) ?? []
  const before = conv20?.lastUnderstanding20
  const names = before && Object.hasOwn(naming, before.intent) ? naming[before.intent as keyof typeof naming] : null
  const [last] = messages.filter(({ role }) => role === 'user').slice(-2, -1)
  if (!title || !names || last?.content.trim() !== message) return null
  const [record, field] = names
  return { ...before!, [record]: { ...before![record], [field]: title } }
}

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

const buttonsOf = (chat: Chat) => lastSaid(chat)?.options104?.options ?? []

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
  const isAsked = askedLast(chat) === lastSaid(chat)
  const meant =
    buttons.find(({ label }) => said && bare(label, true) === said) ??
    (isAsked ? buttons.find(({ isYes }) => isYes) : null)
  if (!meant) return null
  return bare(meant.label, true) === said || saysYes(text) ? meant.text : null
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
  return chosen(text.trim(), chat)
}
