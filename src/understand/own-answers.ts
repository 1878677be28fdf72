import type { Chat } from '#core/records'
import { state } from '#core/state'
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

const choice = /^([\s\S]+) — I mean "([^"]+)"$/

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

const orders: readonly [
  pattern: RegExp,
  wish: (title: string, before: Understanding | null, more: string) => Wish | null,
][] = [
  [
    /^Create the goal "(.+)" anyway$/,
    (goal, before) => ({
      intent: 'goal_action',
      goal104: { ...(before?.goal104?.action === 'create' && before.goal104), action: 'create', goal, force: true },
    }),
  ],
  [/^Show me the goal "(.+)"$/, (goal) => ({ intent: 'goal_action', goal104: { action: 'read', goal } })],
  [
    /^Mark (.+) done$/,
    (goal) => (isGoal(goal) ? { intent: 'goal_action', goal104: { action: 'complete', goal } } : null),
  ],
  [
    /^Extend (.+) by a (week|month)$/,
    (goal, _, period) => (isGoal(goal) ? { intent: 'goal_action', goal104: { action: 'extend', goal, period } } : null),
  ],
  [
    /^Track "(.+)" anyway$/,
    (item, before) => ({
      intent: 'tracked_action',
      tracked104: {
        ...(before?.tracked104?.action === 'create' && before.tracked104),
        action: 'create',
        item,
        force: true,
      },
    }),
  ],
  [
    /^What is the state of "(.+)" that you track\?$/,
    (item) => ({ intent: 'tracked_action', tracked104: { action: 'show', item } }),
  ],
]

/** A button below the last answer says what its words stand for. */
function offered(text: string, { messages }: Chat): Wish | null {
  const options = messages.findLast(({ role }) => role === 'assistant')?.options104?.options ?? []
  return (options.find((option) => option.text === text)?.order as Wish | undefined) ?? null
}

export function ownAnswer(text: string, chat: Chat): Wish | null {
  const order = offered(text, chat)
  if (order) return order

  const before = chat.conv20?.lastUnderstanding20 ?? null
  for (const [pattern, wish] of orders) {
    const [, title, more = ''] = pattern.exec(text) ?? []
    if (title) return wish(title, before, more)
  }
  return chosen(text.trim(), chat)
}
