/*
 * Describes what the app offers to outside agents: a contract for an MCP server, a pack of
 * published skills, and a set of operations that only pass their input on. The contract needs a
 * live public interface and an adapter that inspects it. The pack is worked out from the
 * definitions given and either holds the full fixed list or is refused. The handed-on operations
 * hold no logic of their own, so their results come from the adapters.
 */
import type { Adapters } from '#operations/kit/adapters'
import { call, idOf, longestText, missing, pass, type Result, refuse, skillName, text } from '#operations/mcp-r5/frame'
import { isPlainRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'

/**
 * The same list is sent to the adapter as what is required and returned in the contract as what is
 * offered, so a change affects both.
 */
const capabilities = ['tasks', 'build-jobs', 'terminals', 'pages', 'automations']

/** What an outside client may use of this app, once its public interface is there. */
export async function buildVexoraMcpServerContractR5(config: unknown, adapters?: Adapters): Promise<Result> {
  // Only the boolean true counts, so 'true' or 1 is refused as well. This comes before the
  // identifier is read and before an adapter is called.
  if (!isPlainRecord(config) || config.rf1Live !== true) {
    return refuse(
      'NEEDS-BUILDER-REBASE',
      'The server contract depends on the live public API. Confirm its available resources before MCP operations are mapped; no new route is made.',
    )
  }
  const serverId = idOf(config.serverId)
  if (!serverId) return refuse('invalid-config', 'A valid server identifier is required.')
  // The two route flags tell the adapter to look at what is there and to create nothing.
  const request = { serverId, requiredCapabilities: capabilities, preserveExistingRoutes: true, createRoutes: false }
  const surface = await call(adapters, 'inspectRf1ApiSurface', request)
  // The adapter's refusal is returned as it is, so the caller sees its own status and no contract
  // built on an unconfirmed interface.
  if (!surface.ok) return surface
  return pass('contract-ready', {
    serverId,
    transport: ['hosted', 'stdio', 'sse', 'streamable-http'],
    authentication: { interactive: 'oauth-2.1', headless: 'bearer-api-key', credentialValuesIncluded: false },
    capabilities,
    clientSetupDocumentation: { required: true, clientSpecific: true, credentialsInDocuments: false },
    rf1Surface: surface.data,
    workerPatchRequired: true,
    workerCodeIncluded: false,
  })
}

/**
 * The order of this list is the order of the entries and of the headings in the index, whatever
 * order the definitions come in.
 */
const publishedSkills = [
  'doctor',
  'ci-triage',
  'standup-digest',
  'feedback',
  'orchestrate',
  'setup',
  'browser',
  'environment',
  '10x-audit',
  'integrations',
  'page',
  'plugins',
]

/** All skills that the app publishes, with an index that a model can read. None goes out that nobody has verified. */
export function buildPublishedAgentSkillsPackR5(definitions: unknown, options?: unknown): Result {
  // Definitions are found by their normalised name. If two share one, the later replaces the
  // earlier; names that are not on the published list are ignored.
  const known = new Map(listOf(definitions).map((skill) => [skillName(recordOf(skill).name), recordOf(skill)]))
  // The lacking names are returned before the entries are built. The lookup below relies on this
  // when it takes each name to be present.
  const lacking = publishedSkills.filter((name) => !known.has(name))
  if (lacking.length > 0) return missing(`Skill definitions (${lacking.join(', ')})`)
  const entries = publishedSkills.map((name) => {
    // The flags must be exactly true, so a text such as 'yes' counts as not verified. A missing
    // entry file falls back to 'SKILL.md'.
    const { description, entry, version, digest, digestVerified, published } = known.get(name)!
    return {
      name,
      description: text(description, 240),
      entry: text(entry || 'SKILL.md', 120),
      version: text(version, 40),
      digest: text(digest, 128),
      digestVerified: digestVerified === true,
      published: published === true,
    }
  })
  // The digest must be 'sha256:' and 64 hexadecimal digits, which is 71 characters and fits the
  // limit above. Nothing is hashed here; that it was verified is taken from the definition.
  const isReady = (skill: (typeof entries)[number]) =>
    skill.description && /^sha256:[\da-f]{64}$/i.test(skill.digest) && skill.digestVerified && skill.published
  // All names that are not ready are gathered, so the caller can put them right in one go.
  const missingOrUnpublished = entries.filter((skill) => !isReady(skill)).map(({ name }) => name)
  if (missingOrUnpublished.length > 0) {
    const reason = 'Every published skill needs a description, verified SHA-256 digest and published status.'
    return refuse('incomplete-pack', reason, { missingOrUnpublished })
  }
  const baseUrl = text(recordOf(options).baseUrl, 512)
  if (baseUrl && !/^https:\/\//i.test(baseUrl)) {
    return refuse('invalid-url', 'Published documentation must use HTTPS.')
  }
  const intro = 'Skills are installed and updated from Vexora. Each skill follows the shared OM16 format.'
  const lines = [
    '# Vexora agent skills',
    '',
    intro,
    '',
    ...entries.flatMap(({ name, description, entry }) => [`## ${name}`, '', description, '', `Format: ${entry}`, '']),
  ]
  // Only the index text is cut at the limit; the entries stay complete, so a reader that needs
  // every skill should use those.
  return pass('pack-ready', {
    format: 'om16',
    entries,
    llmsText: cut(lines.join('\n'), longestText),
    baseUrl: baseUrl || null,
    implementationBodiesIncluded: false,
  })
}

export type Operation = (input?: unknown, adapters?: Adapters) => Promise<Result>

/** Each hands its whole input to the adapter that is called like it, without the ending. */
export function handedOn<Name extends string>(names: readonly Name[]): Record<Name, Operation> {
  // The ending is taken off only at the end of the name: 'cacheMcpListsR5' calls the adapter
  // 'cacheMcpLists'. The input is not checked here but goes to the shared call as it is.
  const made = names.map((name) => {
    const adapter = name.replace(/R5$/, '')
    return [name, (input: unknown, adapters: unknown) => call(adapters, adapter, input)]
  })
  // Object.fromEntries forgets the exact names, so the cast gives them back to the type.
  return Object.fromEntries(made) as Record<Name, Operation>
}

/**
 * A name added here becomes an operation in the library at once and needs an adapter called like
 * it. It must differ from the other names there, since a later one of the same name would replace
 * it.
 */
export const features = handedOn([
  'hostedMcpToolsR5',
  'localMcpTransportsR5',
  'mcpPromptsTakeR5',
  'retryMcpRequestsR5',
  'connectorBackedHostedMcpR5',
  'mcpApprovalPoliciesR5',
  'mcpServerOAuthLoginR5',
  'mcpElicitationR5',
  'filterMcpToolsTakeR5',
  'cacheMcpListsR5',
  'convertMcpSchemasStrictlyR5',
  'prefixMcpToolNamesR5',
  'formatMcpFailuresR5',
  'askUserFromMcpToolR5',
  'requestGranularMcpPermissionR5',
  'reloadMcpConfigurationR5',
  'browseMcpServersR5',
  'buildDeepResearchMcpToolsR5',
  'buildApplicationMcpBridgeR5',
])
