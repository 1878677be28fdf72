/*
 * Puts the relay together from capabilities, each of which adds its routes to one Hono app and
 * gets the same ground. The two lists differ in where they are added: one before the check for the
 * client token, the other after it. Hono goes through handlers in the order of their registration,
 * so the place of a capability decides both whether it needs the token and which route wins when
 * two patterns fit.
 */
import { Hono } from 'hono'
import { gmailRoutes } from '../connectors/gmail-routes'
import { ownServer } from '../connectors/own-server'
import { connectorRoutes } from '../connectors/routes'
import { fromOurPages, withClientToken } from '../entry'
import { outside } from '../outside/ask'
import { connectMaker } from '../pictures/connect-maker'
import { pictureFiles, pictures } from '../pictures/routes'
import { looks } from '../site/helpers'
import { history } from './devices/backup'
import { formerKey } from './devices/former-key'
import { browsers } from './devices/lost-browsers'
import { openChat } from './devices/open-chat'
import { shellRecords } from './devices/shell-records'
import { signIn, signInReturn } from './devices/sign-in'
import type { Capability, Ground } from './ground'
import { health } from './health'
import { directLegs } from './models/ask-one-service'
import { chat } from './models/chat'
import { connectListener } from './models/connect-listener'
import { connectModel } from './models/connect-model'
import { decision } from './models/decision'
import { route } from './models/propose-intent'
import { providerRoutes } from './models/provider-routes'
import { publicApi } from './models/public-api'
import { publicKeys } from './models/public-keys'
import { sight } from './models/sees-pictures'
import { speak } from './models/speak'
import { testProvider } from './models/test-provider'
import { transcribe } from './models/transcribe'
import { translate } from './models/translate'
import { usage } from './models/usage'
import { push } from './notify/push'
import { pushDecisions } from './notify/push-decisions'
import { pushDevices, pushKey } from './notify/push-devices'
import { pushNews } from './notify/push-news'
import { stagedFiles, staging } from './published/downloads'
import { hostedPages, pageHosting } from './published/hosted-pages'
import { picture } from './published/picture'
import { podcastHosting, podcasts } from './published/podcasts'
import { preview } from './published/preview'
import { sharedChats, sharing } from './published/shared-chats'
import { commands } from './work/commands'
import { jobRoutes } from './work/job-routes'
import { jobWork } from './work/job-work'
import { posts } from './work/posts'
import { scheduler } from './work/task-routes'
import { watches } from './work/watch-pages'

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

/**
 * Added after the token check. A feature can have a part in each list: making and deleting a
 * shared chat stands here under sharing, while reading one stands in the open list under
 * sharedChats.
 */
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
  // Comes before both lists, so it also runs for the routes that need no token.
  relay.use(fromOurPages(ground.settings))
  // A handler that returns a response ends the chain, so a request answered here doesn't get as
  // far as the token check. Swapping these loops, or moving the check up, would shut out callers
  // that have no token.
  for (const add of open) add(relay, ground)
  // Holds for what is registered below it, the final 404 included: a request for an unknown path
  // has to pass this check before it learns that the path is unknown.
  relay.use(withClientToken(ground.token))
  for (const add of forThePage) add(relay, ground)
  // Has to stay last, because it fits any method and path and would hide routes added after it. A
  // GET of /nothing that has passed the checks is told "This relay has no GET /nothing."
  relay.all('*', (context) =>
    context.json({ ok: false, error: `This relay has no ${context.req.method} ${context.req.path}.` }, 404),
  )
  return relay
}
