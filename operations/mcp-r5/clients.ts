import { AgentCoreR4 } from '#operations/guard/library'
import { textFrom, wordFrom } from '#operations/kit/read'
import {
  type Adapters,
  type Checked,
  call,
  clone,
  idOf,
  missing,
  pass,
  type Result,
  refuse,
  sentenceOf,
  text,
} from '#operations/mcp-r5/frame'
import { checkUrl } from '#rules/pages/addresses'
import { isPlainRecord, isRecord, listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

const transports = ['hosted', 'stdio', 'sse', 'streamable-http'] as const
const modes = ['oauth-2.1', 'bearer-api-key', 'none'] as const

export type McpTransport = (typeof transports)[number]

export interface McpProfile {
  serverId: string
  transport: McpTransport
  url?: string
  runtimeId?: string
  authMode: (typeof modes)[number]
  /** Names credentials that somebody else keeps. */
  authRef: string | null
}

/** Whether a server may be connected at this address at all. What its name leads to, the server looks up again. */
export async function safeRemoteUrlR5(address: unknown): Promise<Checked> {
  const url = textFrom(address).length > 2048 ? null : safely(() => new URL(text(address, 2048)), null)
  if (!url) return refuse('invalid-url', 'The server address is not a valid URL.')
  if (url.protocol !== 'https:' || url.username || url.password) {
    return refuse('blocked-url', 'MCP servers must use HTTPS and must not place credentials in the address.')
  }
  if (/token|secret|password|auth|credential|api[-_]?key/i.test(url.search)) {
    return refuse('blocked-url', 'Credentials must not be placed in URL parameters.')
  }
  const check = checkUrl(url.href)
  if (!check.ok) {
    const reason = 'The server address did not pass the existing URL safety check.'
    return refuse('blocked-url', reason, { code: check.code })
  }
  const host = url.hostname
  if (check.ipLiteral) {
    const reason = 'A public IP address needs an explicit review before it can be connected.'
    return refuse('approval-required', reason, { host, ipLiteral: true })
  }
  return pass('url-checked', { url: url.href, host, r3Checked: true, workerEgressCheckRequired: true })
}

const invalidProfile = (reason: string) => refuse('invalid-profile', reason)
const invalidMode = (reason: string) => refuse('invalid-auth-mode', reason)

export async function validateMcpClientProfileR5(profile: unknown, _adapters?: Adapters): Promise<Checked<McpProfile>> {
  if (!isPlainRecord(profile)) return invalidProfile('An MCP client profile is required.')
  const serverId = idOf(profile.serverId)
  const transport = wordFrom(profile.transport, transports)
  if (!serverId || !transport) return invalidProfile('The server identifier or transport is not supported.')
  const authMode = wordFrom(profile.authMode || (transport === 'stdio' ? 'none' : 'oauth-2.1'), modes)
  if (!authMode) return invalidMode('The authentication mode is not supported.')
  const authRef = idOf(profile.authRef) || null
  if (authMode !== 'none' && !authRef) return missing('opaque authentication broker reference')
  if (authMode === 'none' && authRef) {
    return invalidMode('An unauthenticated profile must not carry an authentication reference.')
  }
  if (transport === 'stdio') {
    const runtimeId = idOf(profile.runtimeId)
    return runtimeId
      ? pass('valid-profile', { serverId, transport, runtimeId, authMode, authRef })
      : missing('verified stdio runtime identifier')
  }
  const checked = await safeRemoteUrlR5(profile.url)
  const url = text(profile.url, 2048)
  return checked.ok ? pass('valid-profile', { serverId, transport, url, authMode, authRef }) : checked
}

const bound = { requireOriginAndSessionBinding: true }
const remote = {
  hosted: ['connectHostedMcpServer', 'hosted', {}],
  sse: ['openMcpSseTransport', 'SSE', bound],
  'streamable-http': ['openMcpStreamableHttpTransport', 'Streamable HTTP', bound],
} as const

const wrongTransport = (name: string) =>
  refuse('wrong-transport', `This connection profile is not configured for ${name} transport.`)

const connect =
  (transport: keyof typeof remote) =>
  async (profile: unknown, adapters?: Adapters): Promise<Result> => {
    const valid = await validateMcpClientProfileR5(profile)
    if (!valid.ok) return valid
    const [adapter, name, more] = remote[transport]
    const { serverId, url, authRef } = valid.data
    if (valid.data.transport !== transport) return wrongTransport(name)
    const fixed = { credentialValuesIncluded: false, ...more }
    return call(adapters, adapter, { serverId, url, authRef }, { fixed })
  }

export const prepareHostedMcpConnectionR5 = connect('hosted')
export const prepareMcpSseTransportR5 = connect('sse')
export const prepareMcpStreamableHttpTransportR5 = connect('streamable-http')

/** A program beside ours may do at most what its parent may. */
export async function prepareMcpStdioTransportR5(
  profile: unknown,
  parentPolicy: unknown,
  childRequest: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const valid = await validateMcpClientProfileR5(profile)
  if (!valid.ok) return valid
  if (valid.data.transport !== 'stdio') return wrongTransport('stdio')
  const inherited = AgentCoreR4.inheritChildProcessPolicyR4(parentPolicy, childRequest)
  if (!inherited.ok) return inherited
  const { runtimeId, serverId, authRef } = valid.data
  const fixed = { noAmbientCredentials: true, networkDefault: 'deny', requireApprovalForExpansion: true }
  const payload = { runtimeId, serverId, authRef, inheritedPolicy: inherited.data }
  return call(adapters, 'startMcpStdioTransport', payload, { fixed })
}

/** Older servers are greeted and choose a version; newer ones tell all that they speak, and who they are beside it. */
function introductionFrom(answer: unknown) {
  const { protocolVersion, supportedVersions, capabilities, serverInfo, _meta } = recordOf(recordOf(answer).result)
  const versions = Array.isArray(supportedVersions) ? supportedVersions : [protocolVersion]
  return {
    versions: versions.map((version) => text(version, 40)).filter(Boolean),
    capabilities,
    serverInfo: serverInfo ?? recordOf(_meta)['io.modelcontextprotocol/serverInfo'],
  }
}

/** Which versions are understood, only the caller knows. */
export function validateMcpInitialisationR5(answer: unknown, supported: unknown): Result {
  if (!isRecord(recordOf(answer).result)) {
    return refuse('invalid-initialisation', 'The server returned no valid initialisation result.')
  }
  const versions = listOf(supported)
    .map((version) => text(version, 40))
    .filter(Boolean)
  if (versions.length === 0) return missing('explicit MCP protocol version allow-list')
  const introduction = introductionFrom(answer)
  const protocolVersion = versions.find((version) => introduction.versions.includes(version))
  if (!protocolVersion) {
    const reason = 'The server protocol version is not supported by this build.'
    return refuse('unsupported-version', reason, { received: introduction.versions.join(', ') })
  }
  const { capabilities, serverInfo } = introduction
  if (!isPlainRecord(capabilities) || !isPlainRecord(serverInfo)) {
    return refuse('invalid-initialisation', 'The server capabilities or server information are missing.')
  }
  const { name, version } = serverInfo
  return copied(() => ({
    status: 'initialised',
    data: {
      protocolVersion,
      capabilities: clone(capabilities),
      serverInfo: { name: text(name, 100), version: text(version, 60) },
    },
  }))
}

const known = ['tools', 'prompts', 'resources', 'logging', 'completions', 'experimental']

export function normaliseMcpServerCapabilitiesR5(declared: unknown): Result {
  if (!isPlainRecord(declared)) {
    return refuse('invalid-capabilities', 'The server capability declaration is invalid.')
  }
  const entries = Object.entries(declared)
  const isKept = ([name, value]: [string, unknown]) => known.includes(name) && isPlainRecord(value)
  return copied(() => ({
    status: 'normalised',
    data: {
      capabilities: clone(Object.fromEntries(entries.filter(isKept))),
      ignoredKeys: entries.map(([name]) => name).filter((name) => !known.includes(name)),
    },
  }))
}

/** What a server declares can be anything. */
function copied(work: () => { status: string; data: unknown }): Result {
  try {
    const { status, data } = work()
    return pass(status, data)
  } catch (error) {
    return refuse('invalid-input', sentenceOf(error, 'The input is invalid.'))
  }
}

export async function closeMcpClientSessionR5(session: unknown, adapters?: Adapters): Promise<Result> {
  const sessionId = idOf(recordOf(session).sessionId)
  if (!sessionId) return missing('verified MCP session identifier')
  return call(adapters, 'closeMcpSession', { sessionId, revokeLocalHandle: true })
}
