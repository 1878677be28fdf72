/*
 * Talks to a connected MCP server through the caller's adapters to list and read its prompts and
 * resources and to take in its notifications. Each request is bound to a session identifier, and
 * what the server sends passes a check of remote content before it is returned or handed on;
 * content meant for a model is sanitised after that. A refusal at any step ends the chain and
 * becomes the result. The remaining functions prepare plain descriptions of file handlers, display
 * modes and sidebar entries, and turn service records into bounded lines of context.
 */
import { AgentCoreR4 as guard } from '#operations/guard/library'
import { textFrom } from '#operations/kit/read'
import {
  type Adapters,
  call,
  chain,
  checkRemoteContent,
  clone,
  idOf,
  longestText,
  missing,
  mostItems,
  pass,
  type Result,
  refuse,
  text,
} from '#operations/mcp-r5/frame'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

type Ask = (method: string, params?: object, asIs?: boolean) => Promise<Result>

/**
 * Binds the session once, so that no single request can be sent without it. The asIs flag is set
 * only by listFrom, which measures the raw list itself before cloning it.
 */
const asking =
  (sessionId: string, adapters: unknown): Ask =>
  (method, params = {}, asIs = false) =>
    call(adapters, 'sendMcpRequest', { sessionId, method, params, requireSessionBinding: true }, { asIs })

/**
 * Gives a falsy value where there is no usable identifier; the callers test for that before they
 * send anything.
 */
const sessionOf = (session: unknown): string => idOf(recordOf(session).sessionId)

/** What a server lists under one name: a short list, or none at all. */
function listFrom(
  session: unknown,
  adapters: unknown,
  kind: 'prompts' | 'resources',
  refusal: Result,
  read: (entry: Record<string, unknown>) => object | null,
): Promise<Result> {
  // The order matters: the length is measured on the raw answer, then the list is cloned, and the
  // clone is checked before its entries are read. The check covers all entries, also those that
  // are dropped afterwards.
  return chain(async (must) => {
    const sessionId = sessionOf(session)
    if (!sessionId) return missing('verified MCP session identifier')
    const answer = recordOf(await must(asking(sessionId, adapters)(`${kind}/list`, {}, true)))
    const listed = recordOf(answer.result)[kind]
    // A list over the limit is refused and not cut, since a shortened list would look complete to
    // the caller.
    if (!Array.isArray(listed) || listed.length > mostItems) return refusal
    const entries = listOf(clone(listed))
    await must(checkRemoteContent(entries, adapters))
    // Whatever is not a record, or is turned into null by read, becomes an empty list that flatMap
    // removes. One bad entry therefore costs only itself.
    return pass('listed', { [kind]: entries.filter(isPlainRecord).flatMap((entry) => read(entry) ?? []) })
  }, refusal)
}

export function listMcpPromptsR5(session: unknown, adapters?: Adapters): Promise<Result> {
  const refusal = refuse('invalid-prompt-list', 'The server returned an invalid prompt list.')
  // A prompt without a valid name could not be asked for later, so it is left out. Arguments that
  // are not a list are read through listOf, so the field is there in each entry.
  return listFrom(session, adapters, 'prompts', refusal, ({ name, description, arguments: given }) =>
    idOf(name) ? { name: text(name, 128), description: text(description, 1000), arguments: listOf(given) } : null,
  )
}

export function listMcpResourcesR5(session: unknown, adapters?: Adapters): Promise<Result> {
  const refusal = refuse('invalid-resource-list', 'The server returned an invalid resource list.')
  return listFrom(session, adapters, 'resources', refusal, ({ uri, name, description, mimeType }) =>
    /^[A-Za-z\d+.-]+:./.test(addressFrom(uri))
      ? {
          uri: addressFrom(uri),
          name: text(name, 160),
          description: text(description, 1000),
          mimeType: text(mimeType, 100),
        }
      : null,
  )
}

/** One that lost its end would be that of something else. */
const addressFrom = (value: unknown): string => (textFrom(value).length > 2048 ? '' : text(value, 2048))

/** What a model is to read passes two checks of the caller's. */
async function cleaned(content: unknown, adapters: unknown): Promise<Result> {
  // The sanitiser is called only when the check agrees. Otherwise the refusal goes back unchanged,
  // so that its status reaches the caller.
  const checked = await checkRemoteContent(content, adapters)
  return checked.ok ? call(adapters, 'sanitiseMcpContent', { content, maxText: longestText }) : checked
}

export function getMcpPromptR5(session: unknown, name: unknown, given?: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const sessionId = sessionOf(session)
    const prompt = idOf(name)
    // Arguments that are absent or null count as an empty object, but a list or a text in their
    // place is refused before anything is sent.
    if (!sessionId || !prompt || !isPlainRecord(given ?? {})) {
      return refuse('invalid-prompt-request', 'A valid prompt name and argument object are required.')
    }
    const asked = asking(sessionId, adapters)('prompts/get', { name: prompt, arguments: given ?? {} })
    const { result } = recordOf(await must(asked))
    // Only the outer shape is tested here, so an empty list of messages passes.
    if (!isPlainRecord(result) || !Array.isArray(result.messages)) {
      return refuse('invalid-prompt-result', 'The server returned an invalid prompt result.')
    }
    // The whole result is cleaned and not just its messages, as a model may read the description
    // too. What goes out is the sanitiser's data, never the server's own answer.
    return pass('prompt-ready', await must(cleaned(result, adapters)))
  })
}

export function readMcpResourceR5(session: unknown, address: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const sessionId = sessionOf(session)
    const uri = addressFrom(address)
    // An address that is too long arrives here as an empty string and fails along with those that
    // have no scheme. It is not shortened, because it would then name another resource.
    if (!sessionId || !/^[a-z][a-z\d+.-]*:./i.test(uri)) {
      return refuse('invalid-resource-uri', 'A valid resource URI is required.')
    }
    const { result } = recordOf(await must(asking(sessionId, adapters)('resources/read', { uri })))
    return pass('resource-ready', await must(cleaned(result, adapters)))
  })
}

/**
 * Requests are listed beside notifications so that a known method of the wrong kind gets its own
 * reason: 'ping' is found here and refused by the next test, whereas an unlisted notification is
 * called unsupported.
 */
const methods = [
  'initialize',
  'notifications/initialized',
  'notifications/cancelled',
  'ping',
  'tools/list',
  'tools/call',
  'prompts/list',
  'prompts/get',
  'resources/list',
  'resources/read',
  'resources/subscribe',
  'resources/unsubscribe',
  'logging/setLevel',
]

export function receiveMcpNotificationR5(session: unknown, given: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const sessionId = sessionOf(session)
    const { method, params } = recordOf(given)
    const no = (reason: string) => refuse('invalid-notification', reason)
    if (!sessionId || typeof method !== 'string' || !methods.includes(text(method, 80))) {
      return no('The server notification is not supported.')
    }
    if (!method.startsWith('notifications/')) return no('Only notification methods may be received here.')
    // Parameters that are not an object are replaced by an empty one, so the check and the adapter
    // both get the same shape.
    const notification = { method: text(method, 80), params: isPlainRecord(params) ? params : {} }
    await must(checkRemoteContent(notification, adapters))
    // Nothing here remembers earlier notifications; finding repeated ones is asked of the adapter
    // by the deduplicate flag.
    const request = { sessionId, notification, requireSessionBinding: true, deduplicate: true }
    return call(adapters, 'acceptMcpNotification', request)
  })
}

export function registerMcpFileExtensionHandlerR5(given: unknown, types: unknown, viewer: unknown): Result {
  // Case and one leading dot do not matter, so '.PDF' becomes 'pdf'. An inner dot remains and
  // fails the pattern below, as in 'tar.gz'.
  const extension = text(given, 20).toLowerCase().replace(/^\./, '')
  // Malformed types are removed before the list is cut to 20, so they take no place from valid
  // ones. The handler is refused only if none is left.
  const mimeTypes = listOf(types)
    .map((type) => text(type, 120).toLowerCase())
    .filter((type) => /^[a-z\d.+-]+\/[a-z\d.+-]+$/.test(type))
    .slice(0, 20)
  const viewerRef = idOf(viewer)
  if (!/^[a-z\d]{1,12}$/.test(extension) || mimeTypes.length === 0 || !viewerRef) {
    return refuse('invalid-handler', 'A safe file extension, MIME type and viewer reference are required.')
  }
  // This describes a handler and registers nothing; the two flags tell the caller that an adapter
  // has to do that.
  const descriptor = { extension, mimeTypes, viewerRef, executeImportedCode: false, registrationAdapterRequired: true }
  return pass('descriptor-ready', descriptor)
}

const mostLines = 40

/** What connected services say, for a model to read. A record that holds a secret is left out whole. */
export function buildServiceContextLinesR5(service: unknown, records: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const serviceId = idOf(service)
    if (!serviceId || !Array.isArray(records) || records.length > mostItems) {
      return refuse('invalid-context', 'A bounded list of service context records is required.')
    }
    const lines: object[] = []
    for (const record of records) {
      if (!isPlainRecord(record) || typeof record.text !== 'string') continue
      // A refusal by this check ends the whole operation, unlike a secret found on the next line,
      // which costs only the one record.
      await must(checkRemoteContent(record, adapters))
      if (!guard.scanSensitiveToolDataR4(record).ok) continue
      const { data } = guard.sanitiseToolResponseR4(record.text, { maxText: 1200 })
      const said = text(recordOf(data).response, 1200)
      // After 40 lines the loop goes on without adding any, so that the later records are still
      // checked. With 50 good records the result has 40 lines, but a refusal of the 45th would
      // still end the call.
      if (!said || lines.length === mostLines) continue
      // An empty label falls through to the title and then to the fixed text, so a line is never
      // without a label for that reason.
      const label = text(record.label || record.title || 'Service update', 100)
      lines.push({ serviceId, label, text: said, sourceRef: idOf(record.sourceRef) || null })
    }
    return pass('context-ready', { lines })
  })
}

const modes = ['inline', 'card', 'table', 'link', 'plain']
const modeOfType = new Map([
  ['table', 'table'],
  ['link', 'link'],
  ['record', 'card'],
])

export function selectServiceResultDisplayModeR5(result: unknown, preferred?: unknown): Result {
  // An unknown wish is refused and not replaced by a default, while no wish at all is fine and
  // leaves the choice to the type.
  const wish = text(preferred, 20).toLowerCase()
  if (wish && !modes.includes(wish)) {
    return refuse('invalid-display-mode', 'The requested display mode is not supported.')
  }
  const type = text(recordOf(result).type, 30).toLowerCase()
  // The wish wins over the type: a table with the wish 'plain' is shown plain. Without a wish a
  // 'record' becomes a card, and a type that is not in the map is shown inline.
  return pass('selected', { mode: wish || (modeOfType.get(type) ?? 'inline'), renderingRequired: true })
}

/** A press goes to the caller by this reference; no address is made up. */
export function buildVaultServiceSidebarEntryR5(service: unknown): Result {
  if (!isPlainRecord(service)) return refuse('invalid-service', 'A vault service descriptor is required.')
  const entry = { id: idOf(service.id), label: text(service.label, 80), actionRef: idOf(service.actionRef) }
  // One empty field among the three is enough to refuse, and the route is added only after this
  // test.
  return Object.values(entry).includes('')
    ? refuse('invalid-service', 'The service identifier, label and action reference are required.')
    : pass('entry-ready', { ...entry, route: null, clickAdapterRequired: true })
}
