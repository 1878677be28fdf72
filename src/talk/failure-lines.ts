import type { Failure } from '#models/types'
import { talkSays } from '#talk/says'

interface Line {
  content: string
  failure: Failure
}

/** For a turn that has come to nothing, and can be run again as it was. */
export const unfinished = (said: string): Line => ({
  content: talkSays(said)('failure.unfinished'),
  failure: { kind: 'interrupted' },
})

/** For one that a fault of the app has ended. */
export const broken = (said: string): Line => ({
  content: talkSays(said)('failure.broken'),
  failure: { kind: 'fault' },
})
