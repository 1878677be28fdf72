import { scheduleSync76 } from '#core/backup'
import { offer } from '#core/late'

declare module '#core/records' {
  interface Chat {
    /** The paired device that gets this chat's results, where the user has named one. */
    deliverTo150?: string
  }
}

/** For files that the backup itself is built on. */
const core = { scheduleSync76 }
type Core = typeof core

declare module '#core/late' {
  interface Offers extends Core {}
}

offer(core)
