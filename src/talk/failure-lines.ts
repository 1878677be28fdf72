import type { Failure } from '#models/types'

/** For a turn that has come to nothing, and can be run again as it was. */
export const unfinished: { content: string; failure: Failure } = {
  content: 'That answer could not come through. Press the button below, and I’ll answer it again.',
  failure: { kind: 'interrupted' },
}
