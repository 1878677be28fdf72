/*
 * Offers the studio's functions to the rest of the program as soon as it loads, while the modules
 * behind most of them are imported through onFirstCall. It also ties the abilities for pictures
 * and videos to whether a maker is known.
 */
import { offer, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { whenBack } from '#core/user-is-back'
import { nowDoes } from '#models/abilities'
import { hasMaker, lookForMakers } from '#studio/makers'
import '#studio/making-card'

const { genResumeRuns136 } = onFirstCall(() => import('#studio/order'), 'genResumeRuns136')

const studio = {
  ...onFirstCall(() => import('#studio/ask-server'), 'generateImage'),
  ...onFirstCall(() => import('#studio/save-file'), 'genSaveFile137'),
  ...onFirstCall(() => import('#studio/made-files'), 'dropFilesOf'),
  /** Learns who makes pictures, also when a server was started meanwhile. */
  watchMakers(): void {
    void lookForMakers()
    whenBack(() => void lookForMakers())
  },
  /** Goes on with what an earlier page has ordered. */
  async resumeOrders(): Promise<void> {
    // Without a running order, the order module isn't needed here.
    if (state.genRuns136.list.some(({ status }) => status === 'running')) await genResumeRuns136()
  },
}
type Studio = typeof studio

declare module '#core/late' {
  // Gives callers the types of everything in studio.
  interface Offers extends Studio {}
}

offer(studio)

nowDoes('pictures', () => hasMaker('image'))
nowDoes('videos', () => hasMaker('video'))
