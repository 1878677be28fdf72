import { Hono } from 'hono'
import type { openCommands } from '../commands/commands'
import type { Connectors } from '../connectors/connectors'
import { gmailRoutes } from '../connectors/gmail-routes'
import { ownServer } from '../connectors/own-server'
import { connectorRoutes } from '../connectors/routes'
import { fromOurPages, withClientToken } from '../entry'
import type { Worker } from '../live-view/worker'
import { outside } from '../outside/ask'
import { connectMaker } from '../pictures/connect-maker'
import type { Pictures } from '../pictures/pictures'
import { pictureFiles, pictures } from '../pictures/routes'
import type { Secrets } from '../secrets'
import type { Settings } from '../settings'
import { looks } from '../site/helpers'
import type { Store } from '../store'
import type { BroughtVoice } from '../voice/brought'
import { directLegs } from './ask-one-service'
import { history } from './backup'
import { chat } from './chat'
import { commands } from './commands'
import { connectListener } from './connect-listener'
import { connectModel } from './connect-model'
import type { Chosen } from './connect-server'
import { decision } from './decision'
import { stagedFiles, staging } from './downloads'
import { formerKey } from './former-key'
import { health } from './health'
import { hostedPages, pageHosting } from './hosted-pages'
import { jobRoutes } from './job-routes'
import { jobWork } from './job-work'
import type { Jobs } from './jobs'
import { browsers } from './lost-browsers'
import type { Pushes } from './notifications'
import { openChat } from './open-chat'
import { picture } from './picture'
import { podcastHosting, podcasts } from './podcasts'
import { posts } from './posts'
import { preview } from './preview'
import { route } from './propose-intent'
import { providerRoutes } from './provider-routes'
import { publicApi } from './public-api'
import { type openKeys, publicKeys } from './public-keys'
import { push } from './push'
import { pushDecisions } from './push-decisions'
import { pushDevices, pushKey } from './push-devices'
import { pushNews } from './push-news'
import type { Schedule } from './schedule'
import { sight } from './sees-pictures'
import { sharedChats, sharing } from './shared-chats'
import { shellRecords } from './shell-records'
import { signIn, signInReturn } from './sign-in'
import type { SignIns } from './sign-ins'
import { speak } from './speak'
import type { Line } from './stand-back'
import { scheduler } from './task-routes'
import { testProvider } from './test-provider'
import { transcribe } from './transcribe'
import { translate } from './translate'
import type { Models } from './try-models'
import { type openUsage, usage } from './usage'
import { watches } from './watch-pages'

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

/** Brings its routes along. Each one has a file of its own and a place in one of the two lists below. */
export type Capability = (relay: Hono, ground: Ground) => void

/** For probes, the service worker and other programs, which know no client token. */
const open: Capability[] = [
  health,
  push,
  pushKey,
  signInReturn,
  testProvider,
  sharedChats,
  hostedPages,
  podcasts,
  stagedFiles,
  pictureFiles,
  publicApi,
]

const forThePage: Capability[] = [
  chat,
  connectModel,
  sight,
  directLegs,
  providerRoutes,
  usage,
  route,
  decision,
  translate,
  transcribe,
  connectListener,
  speak,
  picture,
  pictures,
  connectMaker,
  preview,
  history,
  publicKeys,
  formerKey,
  signIn,
  connectorRoutes,
  gmailRoutes,
  ownServer,
  sharing,
  pageHosting,
  podcastHosting,
  staging,
  commands,
  outside,
  looks,
  pushDecisions,
  pushDevices,
  pushNews,
  // Before the schedule, whose visitors it notes.
  browsers,
  // Before the records of shells, whose routes take any name.
  openChat,
  shellRecords,
  scheduler,
  watches,
  posts,
  jobRoutes,
  jobWork,
]

/** The relay on the user's own machine. */
export function createRelay(ground: Ground): Hono {
  const relay = new Hono()
  relay.use(fromOurPages(ground.settings))
  for (const add of open) add(relay, ground)
  relay.use(withClientToken(ground.token))
  for (const add of forThePage) add(relay, ground)
  relay.all('*', (context) =>
    context.json({ ok: false, error: `This relay has no ${context.req.method} ${context.req.path}.` }, 404),
  )
  return relay
}
