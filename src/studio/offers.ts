import { whenBack } from '#core/back'
import { offer, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { nowDoes } from '#models/abilities'
import { sending } from '#studio/at-work'
import { hasMaker, lookForMakers } from '#studio/makers'
import '#studio/making-card'

const { genResumeRuns136 } = onFirstCall(() => import('#studio/run'), 'genResumeRuns136')

const studio = {
  ...onFirstCall(() => import('#studio/client'), 'generateImage'),
  ...onFirstCall(() => import('#studio/save-file'), 'genSaveFile137'),
  /** A picture or video has been asked for, and its order is not yet on its way. */
  isGenerating: () => sending.size > 0,
  /** Learns who makes pictures, also when a server was started meanwhile. */
  watchMakers(): void {
    void lookForMakers()
    whenBack(() => void lookForMakers())
  },
  /** Nothing of it is left here: the server needn't keep it either. */
  async forgetMade(): Promise<void> {
    const { dropFiles } = await import('#studio/made-files')
    dropFiles(state.genRuns136.list.flatMap(({ rows }) => rows))
  },
  /** Goes on with what an earlier page has ordered. */
  async resumeOrders(): Promise<void> {
    if (state.genRuns136.list.some(({ status }) => status === 'running')) await genResumeRuns136()
  },
}
type Studio = typeof studio

declare module '#core/late' {
  interface Offers extends Studio {}
}

offer(studio)

nowDoes('pictures', () => hasMaker('image'))
nowDoes('videos', () => hasMaker('video'))
