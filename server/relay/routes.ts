import { Hono } from 'hono'
import { gmailRoutes } from '../connectors/gmail-routes'
import { ownServer } from '../connectors/own-server'
import { connectorRoutes } from '../connectors/routes'
import { fromOurPages, withClientToken } from '../entry'
import { outside } from '../outside/ask'
import { connectMaker } from '../pictures/connect-maker'
import { pictureFiles, pictures } from '../pictures/routes'
import { looks } from '../site/helpers'
import { directLegs } from './ask-one-service'
import { history } from './backup'
import { chat } from './chat'
import { commands } from './commands'
import { connectListener } from './connect-listener'
import { connectModel } from './connect-model'
import { decision } from './decision'
import { stagedFiles, staging } from './downloads'
import { formerKey } from './former-key'
import type { Capability, Ground } from './ground'
import { health } from './health'
import { hostedPages, pageHosting } from './hosted-pages'
import { jobRoutes } from './job-routes'
import { jobWork } from './job-work'
import { browsers } from './lost-browsers'
import { openChat } from './open-chat'
import { picture } from './picture'
import { podcastHosting, podcasts } from './podcasts'
import { posts } from './posts'
import { preview } from './preview'
import { route } from './propose-intent'
import { providerRoutes } from './provider-routes'
import { publicApi } from './public-api'
import { publicKeys } from './public-keys'
import { push } from './push'
import { pushDecisions } from './push-decisions'
import { pushDevices, pushKey } from './push-devices'
import { pushNews } from './push-news'
import { sight } from './sees-pictures'
import { sharedChats, sharing } from './shared-chats'
import { shellRecords } from './shell-records'
import { signIn, signInReturn } from './sign-in'
import { speak } from './speak'
import { scheduler } from './task-routes'
import { testProvider } from './test-provider'
import { transcribe } from './transcribe'
import { translate } from './translate'
import { usage } from './usage'
import { watches } from './watch-pages'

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
