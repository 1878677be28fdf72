/*
 * Holds the declaration of `fields` against the rest of the sources and fails where a member or an
 * action gets its value from nowhere. Both sides are read as syntax trees: `declared` lists the
 * names, `filled` walks the other files for what they write, and what is left must be named in the
 * texts for the models.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parse } from '@babel/parser'
import { expect, test } from 'vitest'

// Never loaded: it tells the test runner that a change of any file is one for this test.
import.meta.glob('../**/*.ts')

// biome-ignore lint/suspicious/noExplicitAny: each kind of node has parts of its own.
type Node = { type: string; [part: string]: any }

const read = (file: string) => readFileSync(`src/${file}`, 'utf8')
const program = (text: string) => parse(text, { sourceType: 'module', plugins: ['typescript'] }).program as Node
const nameOf = ({ key = {} }: Node): string => key.name ?? key.value ?? ''
const isNode = (value: unknown): value is Node => typeof (value as Node | null)?.type === 'string'
const partsOf = (node: Node): Node[] => Object.values(node).flat().filter(isNode)

/** What an order can hold: "goal104", "goal104.title", and "goal104 can brief" for what can be done. */
function declared(): string[] {
  const { body } = program(read('wishes/intents.ts'))
  const named = new Map<string, Node>(
    body
      .flatMap((one: Node) => (one.declaration ?? one).declarations ?? [])
      .map((one: Node) => [one.id.name, one.init]),
  )
  const within = (node: Node, path: string): string[] => {
    // A constant of the same file is followed, so `tool` gets the members of `toolArguments`; an
    // imported kind holds no names.
    if (node.type === 'Identifier') return named.has(node.name) ? within(named.get(node.name)!, path) : []
    // Only strings under an action count: 'brief' at "goal104.action" gives "goal104 can brief",
    // and the 'word' of `office` gives nothing.
    if (node.type === 'StringLiteral')
      return path.endsWith('.action') ? [path.replace('.action', ` can ${node.value}`)] : []
    if (node.type === 'ArrayExpression') return node.elements.flatMap((one: Node) => within(one, `${path}.action`))
    if (node.type === 'CallExpression') return node.arguments.flatMap((one: Node) => within(one, path))
    if (node.type !== 'ObjectExpression') return []
    return node.properties.flatMap((one: Node) => {
      const name = [path, nameOf(one)].filter(Boolean).join('.')
      return [name, ...within(one.value, name)]
    })
  }
  return within(named.get('fields')!, '')
}

/** All that some code fills in, of the record that it says, or else of any that its file speaks of. */
function filled(records: readonly string[]): Set<string> {
  const found = new Set<string>()
  // The declaration itself is left out, or its own keys would count as filled.
  const isMeant = (file: string) => /(?<!\.test|\.fixture)\.ts$/.test(file) && file !== 'wishes/intents.ts'
  for (const file of readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(isMeant)) {
    const text = read(file)
    if (!/(?<!\w)(?:intent|Understanding|Order)(?!\w)/.test(text)) continue
    const there = records.filter((name) => text.includes(name))
    const types = new Map<string, string>()
    // `Understanding['goal104']` tells the record by its string, and an alias by its name. Aliases
    // are gathered during the walk, so one counts only below its declaration.
    const recordIn = (type: unknown) => {
      const said = JSON.stringify(type ?? '')
      const alias = [...types].find(([name]) => said.includes(`"name":"${name}"`))?.[1]
      return records.find((name) => said.includes(`"value":"${name}"`)) ?? alias
    }
    const look = (node: Node, of: readonly string[], isValue = false): void => {
      if (node.type === 'TSTypeAliasDeclaration') {
        const record = recordIn(node.typeAnnotation)
        if (record) types.set(node.id.name, record)
      }
      // Types and destructuring name members without filling them; `as`, `satisfies` and `!` wrap
      // a value, so the walk goes on into those.
      if (/^TS(?!AsExpr|Satisf|NonNull)/.test(node.type) || node.type === 'ObjectPattern') return
      const name =
        node.type === 'ObjectProperty' ? nameOf(node) : node.type === 'VariableDeclarator' ? node.id.name : ''
      const typed = recordIn([node.typeParameters, node.typeArguments, node.returnType, node.id?.typeAnnotation])
      // `rename: (title) => …` is a row of a table, and no field of that name.
      const isRow = node.type === 'ObjectProperty' && /Function/.test(node.value.type)
      const those = records.includes(name) && !isRow ? [name] : typed ? [typed] : of
      if (node.type === 'ObjectProperty') {
        found.add(name)
        for (const record of of) found.add(`${record}.${name}`)
        look(node.value, those, true)
        return
      }
      // In `{ goal104: { action: isNew ? 'create' : 'show' } }` both strings arrive as values and
      // give "goal104 can create" and "goal104 can show"; a string that the condition compares
      // with does not.
      if (node.type === 'StringLiteral' && isValue) for (const record of of) found.add(`${record} can ${node.value}`)
      if (node.type === 'AssignmentExpression') found.add(node.left.property?.name)
      const isChosen = /^(?:Return|Conditional|ArrowF)/.test(node.type)
      const isTable = node.type === 'VariableDeclarator' && typed !== undefined
      const isOpen = (/^(?:Logical|TS|Paren|Array)/.test(node.type) && isValue) || isTable
      for (const part of partsOf(node)) look(part, those, (isChosen && part !== node.test) || isOpen)
    }
    look(program(text), there)
  }
  return found
}

test('all that an order can hold is filled by a wish, a button, a rule, or the model that sorts', () => {
  const all = declared()
  const records = all.filter((name) => !/[. ]/.test(name))
  // `reminderOrder` is no row of `fields`. As a record here, it keeps its members from being
  // counted for a record around it.
  const there = filled([...records, 'reminderOrder'])
  const told = ['understand/told-to-models.ts', 'understand/prompt.ts', 'memory/notes/study-for-question.ts']
    .map(read)
    .join()
  // A bare name counts only if it ends in a digit, others need quotes. A record that is told
  // covers its members and actions too.
  const isTold = (name: string) => new RegExp(`"${name}"|(?<!\\w)${name}(?<=\\d)(?!\\w)`).test(told)
  const last = (name: string) => name.replace(/^(\w+)\..*(\.\w+)$/, '$1$2')
  // Were `declared` to find nothing, the list below would be empty and the test would pass.
  expect(all.length).toBeGreaterThan(150)
  expect(
    all.filter(
      (name) => !there.has(last(name)) && ![name, name.replace(/.*\./, ''), name.replace(/[. ].*/, '')].some(isTold),
    ),
  ).toEqual([])
})
