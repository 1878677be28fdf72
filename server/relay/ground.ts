import type { Hono } from 'hono'
import type { openCommands } from '../commands/commands'
import type { Connectors } from '../connectors/connectors'
import type { Worker } from '../live-view/worker'
import type { Pictures } from '../pictures/pictures'
import type { Secrets } from '../secrets'
import type { Settings } from '../settings'
import type { Store } from '../store'
import type { BroughtVoice } from '../voice/brought'
import type { SignIns } from './devices/sign-ins'
import type { Chosen } from './models/chosen-server'
import type { openKeys } from './models/public-keys'
import type { Line } from './models/stand-back'
import type { Models } from './models/try-models'
import type { openUsage } from './models/usage'
import type { Pushes } from './notify/notifications'
import type { Jobs } from './work/jobs'
import type { Schedule } from './work/schedule'

export interface Ground {
  settings: Settings
  store: Store
  models: Models
  secrets: Secrets
  usage: ReturnType<typeof openUsage>
  keys: ReturnType<typeof openKeys>
  commands: ReturnType<typeof openCommands>
  /** What users have connected, for whatever is done in their name. */
  connectors: Connectors
  signIns: SignIns
  /** Opens pages, for users and for whatever is looked at in their name. */
  browser: Worker
  schedule: Schedule
  jobs: Jobs
  /** What turns speech into text. */
  ears: Chosen
  /** What is made from words. */
  pictures: Pictures
  /** Notifications for devices on which the app is closed. */
  pushes: Pushes
  /** Speaks where no speech server is set up. */
  voice: BroughtVoice
  /** Puts what people ask before what is done for later. */
  line: Line
  /** What the page shows to be let in. */
  token: string
}

/** Brings its routes along. Each one has a file of its own and a place in one of the two lists of `routes.ts`. */
export type Capability = (relay: Hono, ground: Ground) => void
