/*
 * Turns what a model or caller asks of a tool into checked requests, and wraps the functions that
 * do the actual work. Builders for searches, artifacts, schemas and contracts only return data,
 * while the code tool, the call runner and the timeout call a function handed to them. Bad input
 * is either dropped, replaced by a default or answered with a refusal, depending on the function.
 * The one thing changed in place is the tool registry, which stays with its caller.
 */
import {
  callable,
  clean,
  copy,
  failing,
  functionFrom,
  longestText,
  memberOf,
  mostCalls,
  type Refusal,
  recordFrom,
  redact,
  refuse,
  safeId,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { isListed, type Kind, kindOf, kinds, type Rule } from '#operations/agent-r2/kinds'
import { classifyRunFailureR2, type RunFailure } from '#operations/agent-r2/traces'
import { type Adapter, ask } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'

/** No code runs and no service is reached here: all that is the caller's, who is handed what has been checked. */

export interface WebSearchRequest {
  query: string
  domains: string[]
  recencyDays: number | null
  language: string | null
}

/**
 * Filters that don't fit are left out without an error: the language en-GB stays, while EN becomes
 * null. A missing recencyDays stays null and doesn't take the default of 30, so no limit is
 * invented.
 */
export function buildWebSearchRequestR2(
  query: unknown,
  filters?: Given<'domains' | 'recencyDays' | 'language'>,
): WebSearchRequest {
  const { domains, recencyDays, language } = recordOf(filters)
  // Lower case comes first because the pattern accepts nothing else. Names with a scheme or a path
  // fail on the colon or slash, and they are dropped before the cut to 30, so they take up no
  // places.
  const names = listOf(domains).map((domain) => clean(domain, 160).toLowerCase())
  return {
    query: clean(query, 2000),
    domains: names.filter((name) => /^[a-z\d.-]+$/.test(name)).slice(0, 30),
    recencyDays: (recencyDays ?? null) === null ? null : wholeNumber(recencyDays, 30, 1, 3650),
    language: typeof language === 'string' && /^[a-z]{2}(?:-[A-Z]{2})?$/.test(language) ? language : null,
  }
}

export interface VectorSearchRequest {
  storeId: string
  query: string
  limit: number
  filters: Record<string, unknown>
}

/**
 * The filters are redacted before they go into the request, so a search works with the redacted
 * values and not with the caller's own.
 */
export function buildVectorSearchRequestR2(
  storeId: unknown,
  query: unknown,
  options?: Given<'limit' | 'filters'>,
): VectorSearchRequest {
  const { limit, filters } = recordOf(options)
  return {
    storeId: safeId(storeId, 'vector store identifier'),
    query: clean(query, 2000),
    limit: wholeNumber(limit, 10, 1, 100),
    filters: redact(recordOf(filters)),
  }
}

export interface CodeTool {
  name: 'code_interpreter'
  /** For whoever offers the tool; `execute` asks nobody. */
  needsApproval: boolean
  /** The sandbox's own answer, or why the code never got there. */
  execute: (input?: Given<'code' | 'language' | 'files'>, context?: unknown) => Promise<unknown>
}

/**
 * The executor is checked once, when the tool is built, and not at each call. Approval is needed
 * only for a literal true.
 */
export function createCodeInterpreterToolR2(executor: unknown, options?: Given<'needsApproval'>): CodeTool {
  const run = functionFrom(executor, 'A sandbox code executor')
  return {
    name: 'code_interpreter',
    needsApproval: recordOf(options).needsApproval === true,
    // Missing or overlong code comes back as a refusal, but an error of the executor rejects the
    // promise, since nothing catches it here. The code is trimmed before it is measured, and the
    // executor gets the trimmed text.
    execute: async (input, context) => {
      const { code, language, files } = recordOf(input)
      const program = typeof code === 'string' ? code.trim() : ''
      if (!program) return refuse('invalid_code', 'Code is required.')
      if (program.length > longestText) return refuse('invalid_code', 'The code is too long.')
      const request = { code: program, language: clean(language, 40) || 'python', files: listOf(files) }
      return run(request, context ?? {})
    },
  }
}

/** Adds tools to the caller's registry that are loaded only when they are needed, and answers all names in it. */
export function registerDeferredToolsR2(registry: unknown, definitions: unknown): string[] {
  const tools = recordFrom(registry, 'A tool registry')
  // Entries are written one by one, so should safeId throw on a later definition, the earlier ones
  // are already in the registry.
  for (const definition of listOf(definitions)) {
    const { name: givenName, namespace: givenSpace, description, load } = recordOf(definition)
    // This stands before the name checks, so a definition without a loader is skipped whatever its
    // name is.
    if (!callable(load)) continue
    const name = safeId(givenName, 'tool name')
    const namespace = safeId(givenSpace ?? 'default', 'tool namespace')
    // A tool named search without a namespace is kept as default.search. A second definition with
    // the same key replaces the first.
    tools[`${namespace}.${name}`] = { name, namespace, description: clean(description, 500), deferred: true, load }
  }
  // Tools that were in the registry before are named too, not just the added ones.
  return Object.keys(tools)
}

/**
 * The middle shape comes from dry runs only and has no ok, so look for status before reading ok.
 */
export type ToolCallResult = { ok: true; value: unknown } | { name: string; status: 'not-executed' } | Refusal

export interface ToolCallResults {
  ok: boolean
  dryRun: boolean
  results: ToolCallResult[]
}

/** One call after another; one that fails doesn't keep the next from being made. */
export function runProgrammaticToolCallsR2(
  calls: unknown,
  executor: unknown,
  options?: Given<'executeTools' | 'maxCalls'>,
): Promise<ToolCallResults> {
  // Calls beyond the cut are not made and leave no entry in the results.
  const { executeTools, maxCalls } = recordOf(options)
  const planned = listOf(calls).slice(0, wholeNumber(maxCalls, mostCalls, 1, mostCalls))
  // The dry run is answered before the executor is looked at, so it needs none. Its ok is true
  // because nothing ran that could fail.
  if (executeTools === false) {
    const results = planned.map((call) => ({ name: clean(recordOf(call).name, 120), status: 'not-executed' as const }))
    return Promise.resolve({ ok: true, dryRun: true, results })
  }
  return inTurn(planned, functionFrom(executor, 'A tool executor'))
}

/**
 * Each call is awaited before the next begins, so results stand in the order of the calls. The
 * overall ok needs every one to succeed; with no calls at all it is true.
 */
async function inTurn(calls: readonly unknown[], execute: Adapter) {
  const results: ({ ok: true; value: unknown } | Refusal)[] = []
  for (const [index, call] of calls.entries()) {
    const done = (answer: unknown) => ({ ok: true as const, value: redact(answer) })
    results.push(await ask<(typeof results)[number]>(execute, [call, { index }], done, failing('tool_failed')))
  }
  return { ok: results.every(({ ok }) => ok), dryRun: false, results }
}

/**
 * One list serves for the type and for the check at run time, so a new ability has to be added
 * only here.
 */
const abilities = ['read', 'write', 'execute', 'network'] as const

export interface ShellContract {
  capabilities: (typeof abilities)[number][]
  skills: string[]
  executorRequired: true
  host: 'sandbox-adapter'
}

/** Says what a shell may do. The shell itself belongs to whoever holds the contract. */
export function createHostedShellContractR2(capabilities: unknown, skills?: unknown): ShellContract {
  // An unknown name matches nothing and disappears. From write, admin, write come two writes,
  // which the set below reduces to one; the caller's order is kept.
  const wanted = listOf(capabilities).flatMap((name) => abilities.filter((ability) => ability === name))
  const names = listOf(skills).map((skill) => clean(recordOf(skill).name, 100))
  return {
    capabilities: [...new Set(wanted)],
    skills: names.filter(Boolean).slice(0, 100),
    executorRequired: true,
    host: 'sandbox-adapter',
  }
}

/** The operation itself can't be stopped: it runs on, and what it brings too late is dropped. */
export function withToolTimeoutR2(
  operation: unknown,
  timeout?: unknown,
  signal?: AbortSignal | null,
): Promise<unknown> {
  const run = functionFrom(operation, 'A tool operation')
  const patience = wholeNumber(timeout, 30_000, 100, 300_000)
  // Anything that isn't a real AbortSignal is treated as no signal.
  const stop = signal instanceof AbortSignal ? signal : null
  const cancelled = () => new Error('Tool was cancelled.')
  // A signal that has already been aborted fires no further event, so the listener below would
  // miss it. The operation isn't started in this case.
  if (stop?.aborted) return Promise.reject(cancelled())
  // This controller serves for tidying up only. Aborting it clears the timer and takes the
  // listener off the caller's signal, which may live much longer than this call.
  const settled = new AbortController()
  const ended = new Promise<never>((_, reject) => {
    const timer = setTimeout(() => reject(new Error('Tool timed out.')), patience)
    settled.signal.addEventListener('abort', () => clearTimeout(timer))
    stop?.addEventListener('abort', () => reject(cancelled()), { signal: settled.signal })
  })
  // The async wrapper turns an error thrown at once into a rejection. Without it the error would
  // escape past the finally, and the timer would keep running.
  const work = async () => run()
  // Whichever settles first decides, and the race also takes care of a late rejection. An
  // operation that blocks the thread holds up the timer as well.
  return Promise.race([work(), ended]).finally(() => settled.abort())
}

export interface ToolError extends RunFailure {
  type: 'tool_error'
  tool: string
}

export function formatToolErrorR2(error: unknown, tool: unknown): ToolError {
  return { type: 'tool_error', tool: clean(tool, 120), ...classifyRunFailureR2(error) }
}

export interface ToolArtifact {
  kind: 'file' | 'image'
  id: string
  name: string
  mimeType: string
  size: number
  uri: string
}

/** Only what describes a file: its bytes and its keys stay behind. */
export function normaliseToolArtifactsR2(artifacts: unknown): ToolArtifact[] {
  // The cut comes before the check of the kind, so entries of other kinds among the first 50 use
  // up places.
  return listOf(artifacts)
    .slice(0, 50)
    .flatMap((artifact) => {
      const { kind, id, name, mimeType, size, uri } = recordOf(artifact)
      if (kind !== 'file' && kind !== 'image') return []
      return {
        kind,
        id: clean(id, 180),
        name: clean(name, 180),
        mimeType: clean(mimeType, 120),
        size: wholeNumber(size, 0, 0, 2 ** 30),
        uri: clean(uri, 2000),
      }
    })
}

export interface ParameterSchema {
  type: 'object'
  properties: Record<string, unknown>
  required: unknown[]
  additionalProperties: boolean
  description: string
}

/** The parameters come from the schema alone; the function isn't read. */
export function schemaFromFunctionR2(tool: unknown, schema: unknown, docstring?: unknown): ParameterSchema {
  functionFrom(tool, 'A tool function')
  // Additional properties are allowed only by a literal true; a missing value becomes false, which
  // is stricter than JSON Schema's own default.
  const { properties, required, additionalProperties } = recordFrom(schema, 'An explicit parameter schema')
  return {
    type: 'object',
    properties: copy(recordOf(properties)),
    required: copy(listOf(required)),
    additionalProperties: additionalProperties === true,
    description: clean(docstring, 2000),
  }
}

/**
 * The kinds that a constraint is checked for; an object is not among them.
 */
const fieldKinds: readonly Kind[] = ['string', 'number', 'boolean', 'array']

/** The fields that the constraints name, when each of them holds; all others are left out. */
export function applyFieldConstraintsR2(
  input: unknown,
  constraints: unknown,
): { ok: true; value: Record<string, unknown> } | Refusal<{ fields: string[] }> {
  const given = recordOf(input)
  // All problems are gathered before the answer, at most one for each field. A single one is
  // enough to withhold every value.
  const fields: string[] = []
  const value: [string, unknown][] = []
  for (const [name, constraint] of Object.entries(recordOf(constraints))) {
    const rule = recordOf(constraint)
    // Null and missing count alike: optional fields are left out, required ones reported. With a
    // required and b optional, the input b null gives just "a is required". The values 0, false
    // and an empty string count as present.
    const member = memberOf(given, name) ?? null
    if (member === null) {
      if (rule.required) fields.push(`${name} is required`)
    } else if (!isValid(member, rule)) fields.push(`${name} is invalid`)
    else if (!isListed(member, rule)) fields.push(`${name} is not an allowed value`)
    else value.push([name, copy(member)])
  }
  if (fields.length > 0) return refuse('constraint_failed', 'Some tool details are invalid.', { fields })
  return { ok: true, value: Object.fromEntries(value) }
}

/**
 * Without a known kind everything passes, and the pattern isn't looked at. The pattern applies to
 * strings only and may match anywhere: b accepts abc, while ^b$ doesn't.
 */
function isValid(value: unknown, rule: Rule): boolean {
  const kind = kindOf(rule, fieldKinds)
  if (!kind) return true
  if (!kinds[kind](value, rule)) return false
  return kind !== 'string' || !rule.pattern || new RegExp(String(rule.pattern)).test(String(value))
}
