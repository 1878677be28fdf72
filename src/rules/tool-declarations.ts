/*
 * Decides what counts as a well-formed tool or skill and keeps both in registries that answer with
 * results instead of throwing. A tool goes through validateToolDef, and each attempt is recorded
 * whether it passes or not. A skill needs just a name and a function, gets a digest of its code
 * unless it brings one, and is run by name through its registry. Two separate checks follow:
 * admitExactKeys compares the keys of a record with a list, and toolAllowedForJob limits tools by
 * where a request comes from.
 */
import { foldPrintSync } from '#rules/hash'
import { isRecord } from '#rules/record'
import { messageOf, safely } from '#rules/text'

/**
 * One letter and up to 63 more characters, so 64 at most. Without the g flag, test keeps no
 * position between calls, and the pattern can be shared.
 */
export const TOOL_NAME_RE: RegExp = /^[a-z][a-z0-9_]{0,63}$/

export interface ToolCheck {
  ok: boolean
  errors: string[]
}

type Fields = Record<string, unknown>

/** The part of a declaration that names the tool: providers wrap it in `function`. */
function innerOf(declaration: unknown): Fields {
  // Anything that is no record counts as an empty one, so null is charged with a bad name and a
  // missing description instead of throwing.
  const outer = isRecord(declaration) ? declaration : {}
  return isRecord(outer.function) ? outer.function : outer
}

/** Checks the shape alone: a tool that passes can be called, which does not prove that it works. */
export function validateToolDef(declaration: unknown): ToolCheck {
  const errors: string[] = []
  try {
    // The generator runs only while it is looped over, so its errors arise inside this try. Faults
    // found before a throw are kept: a bad name and a type that throws give "bad-name" and
    // "not-an-object".
    for (const error of faultsOf(declaration)) errors.push(error)
  } catch {
    errors.push('not-an-object')
  }
  return { ok: errors.length === 0, errors }
}

function* faultsOf(declaration: unknown): Generator<string> {
  const { name, description, parameters, handler } = innerOf(declaration)
  if (typeof name !== 'string' || !TOOL_NAME_RE.test(name)) yield 'bad-name'
  if (typeof description !== 'string' || !description.trim()) yield 'missing-description'
  if (parameters !== undefined && !isRecord(parameters)) yield 'bad-parameters'
  // An absent or empty type passes, so {} will do for a tool without parameters.
  if (isRecord(parameters) && parameters.type && parameters.type !== 'object') yield 'parameters-not-object'
  if (handler !== undefined && typeof handler !== 'function') yield 'handler-not-callable'
  // Read from the outside, where the wrapped form has it; in a flat declaration that is the same
  // object.
  const type = isRecord(declaration) ? declaration.type : undefined
  if (type !== undefined && type !== 'function') yield 'bad-type'
}

export interface ToolRecord extends ToolCheck {
  name: string
}

export interface ToolRegistry<Tool> {
  register(declaration: Tool): ToolCheck
  get(name: string): Tool | null
  valid(): Tool[]
  records(): ToolRecord[]
}

/** The first declaration of a name wins, and a bad one never stops the others. */
export function createToolRegistry<Tool = unknown>(): ToolRegistry<Tool> {
  const tools = new Map<string, Tool>()
  const records: ToolRecord[] = []
  return {
    register(declaration) {
      // The name is needed for the record even when the check fails, and reading it may throw.
      // Such a tool, or one whose name is no string, is recorded under ''.
      const declared = safely(() => innerOf(declaration).name, '')
      const name = typeof declared === 'string' ? declared : ''
      const check = validateToolDef(declaration)
      // Only a valid declaration can be a duplicate; a faulty one keeps its own errors.
      const { ok, errors } = check.ok && tools.has(name) ? { ok: false, errors: ['duplicate-name'] } : check
      if (ok) tools.set(name, declaration)
      records.push({ name, ok, errors })
      return { ok, errors }
    },
    get: (name) => tools.get(name) ?? null,
    // A new array on each call, so sorting or emptying it leaves the registry alone, though the
    // tools in it are the same objects.
    valid: () => [...tools.values()],
    records: () => [...records],
  }
}

export type SkillRun = (args: Fields, context: Fields) => unknown

export interface Skill {
  name: string
  run: SkillRun
  /** Tells one implementation from another; made from the code when absent. */
  digest?: string
  complete?: boolean
}

export type SkillEntry = Required<Skill>

export type SkillRegistration = { ok: true; name: string; digest: string } | { ok: false; reason: string }

export type SkillResult = { ok: true; output: unknown } | { ok: false; reason: string; guidance?: string }

export interface SkillRegistry {
  register(skill: Skill): SkillRegistration
  get(name: string): SkillEntry | null
  list(): Omit<SkillEntry, 'run'>[]
  /** Asks no gate: whoever calls it has done so. */
  run(name: string, args?: Fields | null, context?: Fields | null): Promise<SkillResult>
}

export function createSkillRegistry(skills?: readonly Skill[] | null): SkillRegistry {
  const entries = new Map<string, SkillEntry>()
  const registry: SkillRegistry = {
    register(skill) {
      const { name, run, digest, complete } = skill ?? {}
      if (typeof name !== 'string' || !name || typeof run !== 'function')
        return { ok: false, reason: 'a skill needs a name and a run function' }
      // An empty digest counts as absent too, and is made from the code.
      const entry = { name, digest: digest || codeDigest(name, run), run, complete: Boolean(complete) }
      // Unlike a tool, a skill replaces an earlier one of its name.
      entries.set(name, entry)
      return { ok: true, name, digest: entry.digest }
    },
    get: (name) => entries.get(name) ?? null,
    list: () => Array.from(entries.values(), ({ name, digest, complete }) => ({ name, digest, complete })),
    async run(name, args, context) {
      const entry = entries.get(name)
      if (!entry) {
        const guidance = `Known skills: ${[...entries.keys()].join(', ')}`
        return { ok: false, reason: `no such skill: ${name}`, guidance }
      }
      try {
        // The await has to be inside the try: without it a rejected promise would slip past the
        // catch. Null or absent arguments reach the skill as {}.
        return { ok: true, output: await entry.run(args ?? {}, context ?? {}) }
      } catch (error) {
        return { ok: false, reason: messageOf(error) }
      }
    },
  }
  // Refusals are dropped here; to learn of one, call register directly.
  for (const skill of skills ?? []) registry.register(skill)
  return registry
}

/** Changed code is another skill, which has to be registered again. */
function codeDigest(name: string, run: SkillRun): string {
  // The digest covers the name and the source text, not the values a function closes over: two
  // closures of the same text under one name get the same digest.
  return safely(() => foldPrintSync(JSON.stringify({ name, src: String(run) })), '')
}

export type KeyCheck = { ok: true } | { ok: false; extra: string[]; missing: string[] }

/** Extra keys are named in the refusal, never dropped in silence. */
export function admitExactKeys(record: object, allowed: readonly string[]): KeyCheck {
  return safely<KeyCheck>(
    () => {
      const extra = Object.keys(record).filter((key) => !allowed.includes(key))
      const missing = allowed.filter((key) => !Object.hasOwn(record, key))
      // Presence alone counts, so a key holding undefined isn't missing. Where both lists are
      // empty in a refusal, the record couldn't be read.
      return extra.length || missing.length ? { ok: false, extra, missing } : { ok: true }
    },
    { ok: false, extra: [], missing: [] },
  )
}

/** What work in the background may use. */
export const JOB_TOOLS: readonly string[] = ['read', 'search', 'fetch', 'write', 'plan', 'notes']

/**
 * From "telegram" any name passes, listed or not; from any other origin only JOB_TOOLS do, so
 * "run_command" is refused for "job".
 */
export function toolAllowedForJob(tool: string, origin: string): boolean {
  return origin === 'telegram' || JOB_TOOLS.includes(tool)
}
