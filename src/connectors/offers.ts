/*
 * Registers at start what connectors offer to the rest of the app, while the larger modules behind
 * it are imported only when needed. Functions are offered under their own names, two document
 * events are handed to the sign-in functions, and two native tools are added for the model. Both
 * tools share one module variable, filled at the first load; until then the reading tool makes do
 * with a general description.
 */
import { connState76, isAnythingConnected } from '#connectors/records'
import { hasAnyCopy } from '#connectors/saved-copy'
import { offer, onFirstCall } from '#core/late'
import { nowDoes } from '#models/abilities'
import type { Account } from '#relay/sign-in'
import { addNativeTools } from '#tools/native/rooms'

/**
 * The imports are wrapped in functions, so building this object loads none of them.
 */
const connectors = {
  ...onFirstCall(() => import('#connectors/connect-by-talking'), 'saveVaultApiKey88', 'deleteVaultApiService88'),
  ...onFirstCall(() => import('#connectors/after-sign-in'), 'accountConnected', 'servicesCameBack', 'tellOfSignIn'),
  ...onFirstCall(() => import('#connectors/service-screen'), 'openConnDetail64'),
  ...onFirstCall(() => import('#connectors/use-in-background'), 'followPermissions'),
  ...onFirstCall(() => import('#connectors/reads/last-answers'), 'forgetReads'),
  ...onFirstCall(() => import('#connectors/changes/sent-already'), 'forgetRefusedWrites'),
}
type Connectors = typeof connectors

declare module '#core/late' {
  // The types follow from the object above: a name added there is known to `late` without a second
  // list.
  interface Offers extends Connectors {}
}

offer(connectors)

// What becomes of a sign-in, whichever screen is open.
document.addEventListener('vexora:account-connected', (event) => {
  void connectors.accountConnected((event as CustomEvent<Account>).detail)
})
document.addEventListener('vexora:auth-note', (event) => {
  // An event made without a detail carries null, which can't be destructured; with the empty
  // object the message is just undefined, and nothing is told.
  const { message } = (event as CustomEvent<{ message?: unknown }>).detail ?? {}
  if (typeof message === 'string') void connectors.tellOfSignIn(message)
})

const text = (description: string) => ({ type: 'string', description })

/** With the tables of all services, once one is connected. */
let chat: typeof import('#connectors/chat-tools') | undefined
/**
 * Later calls return the module kept in `chat`, which the synchronous members of the tool below
 * read directly.
 */
const load = async () => {
  chat ??= await import('#connectors/chat-tools')
  return chat
}

nowDoes('accounts', isAnythingConnected)
nowDoes(
  'messages',
  () => connState76('gmail') === 'connected',
  'A mail is sent by the app, after the user has seen it, when they say in a message to whom it goes and what it says: you cannot send one yourself, nor call anyone.',
)
addNativeTools({
  connection_status: {
    description:
      "Check a connection's status — whether a service (Gmail, Drive, GitHub, and the rest) is connected, needs attention, or is not connected — or list what is connected. Returns the connection record only, never chat content or credentials. Use only when the user explicitly asks about a connection.",
    parameters: { service: text('the service name, or empty to list what is connected') },
    required: [],
    isThere: isAnythingConnected,
    run: async (given) => (await load()).connectionStatus(given),
  },
  connector_call: {
    // A getter, because `chat` is filled later: a plain property would keep the general sentence
    // even after the tables are loaded.
    get description() {
      return chat?.whatCanBeRead() ?? 'Read from a connected service. Ask it with the operation "help" first.'
    },
    parameters: {
      service: text('The service id, as it stands in the list above'),
      op: text('The operation name for that service, for example searchMessages, listEvents, listFiles'),
      params: { type: 'object', description: 'The inputs for the operation, such as {"query": "invoice"}' },
      account: text('The connected account email to use, when the user named one — or null for the default account'),
    },
    required: ['service', 'op'],
    label: 'Looking into your accounts…',
    // A saved copy can be read with nothing connected, so either one is enough.
    isThere: () => isAnythingConnected() || hasAnyCopy(),
    prepare: load,
    // This can't wait for an import, so it gives an empty text until `prepare` or a call has
    // loaded the module.
    inWords: (question, before) => chat?.howToRead(question, before?.readFrom ?? []) ?? '',
    run: async (given, run) => (await load()).readFromService(given, run),
  },
})
