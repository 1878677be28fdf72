/*
 * Compares the names a script takes from other files with those that the files give, by reading
 * their statements and running nothing. `takenIn` lists what is wanted from where, and `givenBy`
 * lists what is on offer, through `exported` for modules and `handedOut` for CommonJS. Doubt
 * travels as null and silences the check, so a name is reported only where the list of given names
 * could be worked out.
 */
import { readScript, type Statement } from '#builder/check/read-script'
import { safely } from '#rules/text'

/**
 * Text that can't be parsed becomes null: `takenIn` then finds nothing taken, and `givenBy` can't
 * tell.
 */
const scriptOf = (source: string) => safely<Statement[] | null>(() => readScript(source), null)

/**
 * A name that a script takes from another file of the project which doesn't give it, in a sentence. Such a program ends at
 * once, or calls what is undefined. Empty where all names are there, or nobody can tell.
 */
export function missingName(source: string, textBehind: (wanted: string) => string | undefined): string {
  for (const { wanted, names } of takenIn(source)) {
    const text = textBehind(wanted)
    const given = text === undefined ? null : givenBy(text)
    const missing = given && names.find((name) => !given.has(name))
    if (!missing) continue
    // A file without any exports still counts as giving `default`, which is left out here, so the
    // sentence ends in "gives no names".
    const known = [...given].filter((name) => name !== 'default')
    return `it takes "${missing}" from ${wanted}, which gives ${known.length > 0 ? known.join(', ') : 'no names'}`
  }
  return ''
}

interface Taken {
  wanted: string
  names: string[]
}

function takenIn(source: string): Taken[] {
  return (scriptOf(source) ?? []).flatMap((statement): Taken[] => {
    if (statement.type === 'ImportDeclaration') {
      // These are the names at the source, not the local ones: `import a, { b as c } from './x'`
      // gives `default` and `b`. `import * as all` asks for no particular name and adds none.
      const names = statement.specifiers.flatMap((one) => {
        if (one.type === 'ImportDefaultSpecifier') return 'default'
        return one.type === 'ImportSpecifier' ? nameOf(one.imported) : []
      })
      return [{ wanted: statement.source.value, names }]
    }
    if (statement.type !== 'VariableDeclaration') return []
    // const { add } = require('./math')
    return statement.declarations.flatMap(({ id, init }): Taken[] => {
      const isRequired =
        init?.type === 'CallExpression' && init.callee.type === 'Identifier' && init.callee.name === 'require'
      const [from] = isRequired ? init.arguments : []
      // Only a literal path together with a destructuring pattern tells which names are wanted.
      // `const all = require('./x')` is passed over.
      if (from?.type !== 'StringLiteral' || id.type !== 'ObjectPattern') return []
      const names = id.properties.flatMap((one) => (one.type === 'ObjectProperty' ? nameOf(one.key) : []))
      return [{ wanted: from.value, names }]
    })
  })
}

/** The names that a file gives to others. Null where it passes on those of another one, or puts them together as it runs. */
function givenBy(source: string): Set<string> | null {
  const statements = scriptOf(source)
  if (!statements) return null
  // One import or export statement at the top level is enough to have the file read as a module.
  const isModule = statements.some(({ type }) => /^(?:Im|Ex)port/.test(type))
  return isModule ? exported(statements) : handedOut(source, statements)
}

function exported(statements: readonly Statement[]): Set<string> | null {
  const names = new Set<string>()
  for (const statement of statements) {
    // `export *` gives names that stand in another file, so the list can't be completed from this
    // one.
    if (statement.type === 'ExportAllDeclaration') return null
    if (statement.type === 'ExportDefaultDeclaration') names.add('default')
    if (statement.type !== 'ExportNamedDeclaration') continue
    for (const one of statement.specifiers) if ('exported' in one) names.add(nameOf(one.exported)[0] ?? '')
    const { declaration } = statement
    if (declaration?.type === 'VariableDeclaration') {
      for (const { id } of declaration.declarations) {
        // A destructured export such as `export const { a } = b` makes the whole answer null,
        // since a partial list would report names that are there.
        if (id.type !== 'Identifier') return null
        names.add(id.name)
      }
    } else if (declaration && 'id' in declaration && declaration.id?.type === 'Identifier')
      names.add(declaration.id.name)
  }
  return names
}

/** `module.exports = { add }` and `exports.add = …`, where nothing else is done with them. */
function handedOut(source: string, statements: readonly Statement[]): Set<string> | null {
  // An import of a CommonJS file gets `module.exports` as its default, whatever is assigned to it.
  const names = new Set(['default'])
  let read = 0
  for (const statement of statements) {
    const change = statement.type === 'ExpressionStatement' ? statement.expression : null
    if (change?.type !== 'AssignmentExpression' || change.left.type !== 'MemberExpression') continue
    const place = source.slice(change.left.start!, change.left.end!)
    const [, name] = /^(?:module\.)?exports\.([\w$]+)$/.exec(place) ?? []
    if (name) names.add(name)
    else if (place === 'module.exports' && change.right.type === 'ObjectExpression') {
      for (const one of change.right.properties) {
        // A spread, or a key that is neither an identifier nor a string, leaves the set of names
        // open, hence null.
        const [own] = one.type === 'SpreadElement' ? [] : nameOf(one.key)
        if (own === undefined) return null
        names.add(own)
      }
    } else continue
    read += 1
  }
  // Counts the mentions of `exports` in the raw text and compares them with the assignments
  // understood above. `exports.a = 1; if (x) exports.b = 2` has two mentions but only one read, as
  // the second isn't a top-level assignment, so the answer is null. A mention in a comment or
  // string counts too, which errs towards silence.
  const all = source.match(/(?<![\w$.])(?:module\.)?exports(?![\w$])/g)?.length ?? 0
  return all === read ? names : null
}

/**
 * Gives a list of one or none, so that `flatMap` drops nodes without a readable name.
 */
function nameOf(node: { type: string; name?: unknown; value?: unknown }): string[] {
  const name = node.type === 'Identifier' ? node.name : node.value
  return typeof name === 'string' ? [name] : []
}
