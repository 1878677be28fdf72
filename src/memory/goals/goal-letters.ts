import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { addBriefing104, briefingPrompt104, reflectionPrompt104, updateGoal104 } from '#memory/goals/goals'
import type { Goal, Letter } from '#rules/records/life-records'

/** What a model writes about a goal, from what the goal itself holds. */

const limits = { timeoutMs: 60_000, leastLength: 20 }

const goalOf = (id: string) => state.goals104.list.find((goal) => goal.id === id)

/** Null when no model could write one. */
export async function writeBriefing104(id: string): Promise<Letter | null> {
  const goal = goalOf(id)
  if (!goal) return null
  const system = 'You write short, plain briefing letters. Reply with the title on the first line, then the letter.'
  const text = await late.auxCall79?.(briefingPrompt104(goal), system, { ...limits, purpose: 'goal-briefing' })
  const now = goalOf(id)
  const letter = now && text ? addBriefing104(now, text, Date.now()) : null
  if (letter) save()
  return letter
}

/** As it stands in a chat. A goal may hold what a mail has said, and the letter has its account then, or asks for what the mail wants to have. */
export async function letterIn(chat: Chat, goal: Goal, { title, body }: Letter): Promise<Partial<Message>> {
  const look = async () => late.besideAnswer?.(chat, `${title}\n${body}`, null, goal.title)
  const beside = await guard('Looking at a letter', look, undefined)
  return { letter104: { title, body, signoff: '' }, ...beside }
}

/** Looks back on a goal that was reached, when the model has nothing else to do. */
export async function writeReflection104(id: string): Promise<void> {
  const isWanted = () => goalOf(id)?.status === 'completed'
  const ask = async (stop: AbortSignal) => {
    const goal = goalOf(id)
    const system = 'You write short, plain reflections. Reply with the reflection only.'
    return goal && late.auxCall79?.(reflectionPrompt104(goal), system, { ...limits, purpose: 'goal-reflection', stop })
  }
  const reflection = await inQuiet('Looking back on a goal', ask, isWanted)
  const goal = goalOf(id)
  if (!goal || !reflection || !isWanted()) return
  updateGoal104(goal, { reflection }, Date.now())
  save()
}
