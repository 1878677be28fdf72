import { answer } from '#turn/answer'
import type { Stage } from '#turn/context'
import { handOff } from '#turn/hand-off'
import { afterTurn, land } from '#turn/landing'
import { begin, gestures, record, takeFiles, takeNote } from '#turn/set-up'

/** The way of a message to its saved reply, from top to bottom. */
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
