import { onFirstCall } from '#core/late'
import type { Stage } from '#turn/context'
import { begin, gestures, record, takeFiles, takeNote } from '#turn/set-up'

const loads = {
  handOff: () => import('#turn/hand-off'),
  answer: () => import('#turn/answer'),
  landing: () => import('#turn/landing'),
  agentModel: () => import('#agents/agent-model'),
  smallCalls: () => import('#models/small-calls'),
  suggestions: () => import('#turn/suggestions'),
}
const { handOff } = onFirstCall(loads.handOff, 'handOff')
const { answer } = onFirstCall(loads.answer, 'answer')
const { land, afterTurn } = onFirstCall(loads.landing, 'land', 'afterTurn')

/** The way of a message to its saved reply, from top to bottom. What comes after the first screen is loaded for it. */
export const stages: Stage[] = [
  { name: 'chat and registration', run: begin },
  { name: 'the user’s message', run: record },
  { name: 'what it tells by itself', run: takeNote },
  { name: 'its files', run: takeFiles },
  { name: 'gestures', run: gestures },
  { name: 'understanding', run: handOff },
  { name: 'answer', run: answer },
  { name: 'landing', run: land },
  { name: 'after the turn', run: afterTurn },
]

/** Before the first message, so that nobody waits for it after Send, and an answer lands though the connection has gone. */
export async function prepareToAnswer(): Promise<void> {
  await Promise.allSettled(Object.values(loads).map((load) => load()))
}
