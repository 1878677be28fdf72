/*
 * Reads class lists, rules and style objects handed in as unknown data, and answers with a report
 * or a converted copy. Both audits go the same way: input of the wrong kind is refused, entries
 * are brought to records and trimmed text, and the findings are spread beside the common fields
 * that `audit` makes. The mapping to logical names builds a new object and leaves the given one as
 * it was, and one disagreement is enough to refuse the whole style.
 */
import { textFrom } from '#operations/kit/read'
import { clean, type Refusal, refuse, text } from '#operations/ui-r16/frame'
import { isRecord, recordOf } from '#rules/record'

/** What can be said of styles by reading them. */

interface Audit {
  ok: true
  status: 'FINDINGS' | 'CLEAR'
  inspected: number
}

/**
 * `inspected` counts what was handed in, not what could be used: of three entries, one without a
 * name is skipped by the audit, yet the count stays 3.
 */
const audit = (findings: readonly unknown[], { length: inspected }: readonly unknown[]): Audit => ({
  ok: true,
  status: findings.length > 0 ? 'FINDINGS' : 'CLEAR',
  inspected,
})

/** The same declaration under several classes. */
export function auditAtomicClassDeduplicationR16(
  inventory: unknown,
): (Audit & { duplicateDeclarations: { declaration: string; classes: string[] }[] }) | Refusal {
  if (!Array.isArray(inventory)) return refuse('MISSING', 'A class inventory is needed for this check.')
  const found = new Map<string, { declaration: string; classes: Set<string> }>()
  for (const item of inventory.map(recordOf)) {
    const name = text(item.atomicClass, 200) || text(item.className, 200)
    const declaration = text(item.declaration)
    if (!name || !declaration) continue
    // Case is ignored for grouping, but the first spelling is the one reported: "Color: Red" and
    // "color: red" form one group shown as "Color: Red". Spaces inside still count, so "color:red"
    // stays apart.
    const key = declaration.toLowerCase()
    const group = found.get(key) ?? { declaration, classes: new Set() }
    found.set(key, group)
    // A set, so that a class listed twice with the same declaration isn't taken for a duplicate of
    // itself.
    group.classes.add(name)
  }
  const duplicateDeclarations = Array.from(found.values(), ({ declaration, classes }) => ({
    declaration,
    classes: [...classes],
  })).filter(({ classes }) => classes.length > 1)
  return { ...audit(duplicateDeclarations, inventory), duplicateDeclarations }
}

/** Rules for what is nowhere used. Selectors are compared as they are written. */
export function auditDeadCssEliminationR16(
  input: unknown,
): (Audit & { deadRules: { selector: string; source: string }[] }) | Refusal {
  const { rules, usedSelectors } = recordOf(input)
  if (!Array.isArray(rules) || !Array.isArray(usedSelectors)) {
    return refuse('MISSING', 'CSS rules and used selectors are needed for this check.')
  }
  // Limited to the same 240 as the selectors of the rules below; with different limits a long
  // selector would no longer match itself and would be reported as dead.
  const used = new Set(usedSelectors.map((selector) => text(selector, 240)))
  const deadRules = rules
    .map(recordOf)
    .map(({ selector, source }) => ({ selector: text(selector, 240), source: text(source, 240) }))
    .filter(({ selector }) => selector && !used.has(selector))
  return { ...audit(deadRules, rules), deadRules }
}

/** Borders above and below are the same in every script. */
const logicalNames = new Map([
  ['left', 'insetInlineStart'],
  ['right', 'insetInlineEnd'],
  ['marginLeft', 'marginInlineStart'],
  ['marginRight', 'marginInlineEnd'],
  ['marginTop', 'marginBlockStart'],
  ['marginBottom', 'marginBlockEnd'],
  ['paddingLeft', 'paddingInlineStart'],
  ['paddingRight', 'paddingInlineEnd'],
  ['paddingTop', 'paddingBlockStart'],
  ['paddingBottom', 'paddingBlockEnd'],
  ...['', 'Color', 'Width', 'Style'].flatMap((part): [string, string][] => [
    [`borderLeft${part}`, `borderInlineStart${part}`],
    [`borderRight${part}`, `borderInlineEnd${part}`],
  ]),
])

/** The same style for scripts that are written from right to left as well. */
export function mapLogicalPropertiesForRtlR16(
  style: unknown,
): { ok: true; status: 'READY'; style: Record<string, unknown> } | Refusal {
  if (!isRecord(style)) return refuse('INVALID', 'A style object is required.')
  const made = new Map<string, unknown>()
  const properties: string[] = []
  for (const [name, value] of Object.entries(style)) {
    const logical = logicalNames.get(name) ?? name
    // Two names may lead to one logical name. { marginLeft: 4, marginInlineStart: 8 } sets
    // marginInlineStart to 4, then meets 8 and notes a conflict; with equal values the second
    // simply replaces the first.
    if (made.has(logical) && textFrom(made.get(logical)) !== textFrom(value)) properties.push(logical)
    else made.set(logical, clean(value))
  }
  // Refused only after the loop, so that the caller learns of all conflicting properties at once.
  if (properties.length > 0) return refuse('CONFLICT', 'Logical and physical properties disagree.', { properties })
  return { ok: true, status: 'READY', style: Object.fromEntries(made) }
}
