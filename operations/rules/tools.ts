import { CONTEXT_BUDGET, pruneToolResult, sizeOf, type Turn } from '#operations/rules/context-fit'
import { cut, safely, textOf } from '#rules/text'

/** What a model is told of one tool, with notes of our own that it does not get to see. */
export interface ToolDeclaration {
  /** "extra" tools give way to all others. */
  tier?: string
  brief?: unknown
  _meta?: unknown
  [field: string]: unknown
}

export function stripMeta(tools: readonly ToolDeclaration[] | null | undefined): ToolDeclaration[] {
  return (tools ?? []).map(({ tier: _tier, brief: _brief, _meta, ...declaration }) => declaration)
}

export interface ToolBudget {
  tools: ToolDeclaration[]
  chars: number
}

/** Core tools come first. A large tool that does not fit is passed over, so that smaller ones still get in. */
export function budgetTools(
  tools: readonly (ToolDeclaration | null | undefined)[] | null | undefined,
  most?: number | null,
  mostChars?: number | null,
): ToolBudget {
  const given = (tools ?? []).filter((tool) => tool != null)
  const kept = new Set<ToolDeclaration>()
  let chars = 0
  for (const tool of [...given].sort((one, other) => Number(one.tier === 'extra') - Number(other.tier === 'extra'))) {
    if (kept.size >= (most ?? Number.POSITIVE_INFINITY)) break
    const size = sizeOf(tool)
    if (chars + size > (mostChars ?? Number.POSITIVE_INFINITY)) continue
    kept.add(tool)
    chars += size
  }
  return { tools: given.filter((tool) => kept.has(tool)), chars }
}

/** Some providers write types in capitals, at any depth. */
export function normaliseSchemaTypes(schema: unknown): unknown {
  return safely(() => withPlainTypes(schema), schema)
}

function withPlainTypes(schema: unknown): unknown {
  if (!schema || typeof schema !== 'object') return schema
  if (Array.isArray(schema)) return schema.map(withPlainTypes)
  const entries = Object.entries(schema).map(([key, value]) => [
    key,
    key === 'type' && typeof value === 'string' ? value.toLowerCase() : withPlainTypes(value),
  ])
  const copy = Object.fromEntries(entries)
  return copy.type === 'object' && !copy.properties ? { ...copy, properties: {} } : copy
}

/** The address of a model server as a user types it: "localhost:8080" is "http://127.0.0.1:8080/v1". */
export function normalizeEndpoint(base: string): string {
  const given = textOf(base).trim()
  const address = given.replace(/^localhost(?=:|$)/i, '127.0.0.1')
  return safely(() => {
    const url = new URL(/^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `http://${address}`)
    if (url.pathname === '' || url.pathname === '/') url.pathname = '/v1'
    return withoutSlash(url.href)
  }, withoutSlash(given))
}

function withoutSlash(text: string): string {
  return text.endsWith('/') ? text.slice(0, -1) : text
}

const KEPT_RESULT = 500

/** Shortens old tool results, oldest first, and removes no turn: a call and its result stay together. */
export function trimContext(
  turns: readonly Turn[] | null | undefined,
  most: number = CONTEXT_BUDGET,
  newest: number = 8,
): Turn[] {
  const trimmed = [...(turns ?? [])]
  let total = trimmed.reduce((sum, turn) => sum + sizeOf(turn), 0)
  for (const [at, turn] of trimmed.slice(0, Math.max(0, trimmed.length - newest)).entries()) {
    if (total <= most) break
    const { role, content } = turn
    if (role !== 'tool' || typeof content !== 'string' || content.length <= KEPT_RESULT) continue
    const { text, pruned } = pruneToolResult(content)
    const shorter = pruned
      ? text
      : `${cut(content, KEPT_RESULT)}[shortened to save space — your notes hold what mattered]`
    trimmed[at] = { ...turn, content: shorter }
    total -= content.length - shorter.length
  }
  return trimmed
}
