/*
 * Turns a small part of TeX into a tree and the tree into plain text. parseTex reads the input
 * once from left to right, keeping a stack of open groups and at most one script that waits for
 * its operand; the first fault ends it with a reason and the help text. renderTex walks the tree
 * depth first and gives empty text if that fails.
 */
import { safely } from '#rules/text'

/** The commands that are understood, and the symbol for each. */
export const TEX_COMMANDS: Readonly<Record<string, string>> = {
  frac: '/',
  sqrt: '√',
  sum: 'Σ',
  int: '∫',
  prod: 'Π',
  lim: 'lim',
  times: '×',
  cdot: '·',
  div: '÷',
  pm: '±',
  mp: '∓',
  le: '≤',
  ge: '≥',
  ne: '≠',
  lt: '<',
  gt: '>',
  infty: '∞',
  pi: 'π',
  alpha: 'α',
  beta: 'β',
  gamma: 'γ',
  delta: 'δ',
  theta: 'θ',
  lambda: 'λ',
  mu: 'μ',
  sigma: 'σ',
  phi: 'φ',
  omega: 'ω',
  sin: 'sin',
  cos: 'cos',
  tan: 'tan',
  log: 'log',
  ln: 'ln',
  exp: 'exp',
  text: 'text',
  mathrm: 'mathrm',
  mathbf: 'mathbf',
}

export const TEX_HELP =
  'TeX here takes simple maths: \\frac{a}{b}, \\sqrt{x}, \\sum, \\int, \\pi, \\alpha…\\omega. Anything else is refused.'

/**
 * A script has no child when the input or its group ends right after the sign.
 */
export type TexNode =
  | { kind: 'text'; text: string }
  | { kind: 'group'; children: TexNode[] }
  | { kind: 'cmd'; name: string }
  | { kind: 'sup' | 'sub'; child?: TexNode }

export type TexParse = { ok: true; ast: TexNode[] } | { ok: false; reason: string; help: string }

const MAX_LENGTH = 2000
const MAX_DEPTH = 16

/** Takes the small set above and refuses all else, so that nothing raw can reach the screen. */
export function parseTex(tex: string): TexParse {
  const input = String(tex ?? '')
  if (!input.trim()) return refuse('empty TeX')
  if (input.length > MAX_LENGTH) return refuse(`TeX is too long (${MAX_LENGTH} characters)`)

  const ast: TexNode[] = []
  /** The groups that are open, each a list that still grows; the innermost is last. */
  const open = [ast]
  // The sign ^ or _ still waiting for its operand; the next node becomes its child instead of
  // joining the open group.
  let script: Extract<TexNode, { kind: 'sup' | 'sub' }> | undefined
  const add = (node: TexNode) => {
    if (script) script.child = node
    else open.at(-1)!.push(node)
    script = undefined
  }

  // A backslash with letters is one token, and anything else is one character. The u flag keeps
  // surrogate pairs whole, and s lets the dot take line breaks.
  for (const [token, name] of input.matchAll(/\\([A-Za-z]+)|./gsu)) {
    if (name) {
      if (!Object.hasOwn(TEX_COMMANDS, name)) return refuse(`unknown TeX command \\${name}`)
      add({ kind: 'cmd', name })
    } else if (token === '{') {
      // The list of the whole input counts as open too, so a length of 17 means 16 groups are open
      // and one more is refused.
      if (open.length > MAX_DEPTH) return refuse(`TeX is nested too deeply (${MAX_DEPTH} levels)`)
      const children: TexNode[] = []
      // Has to happen before the push, or the group would land inside itself. Node and stack share
      // the array, so later children appear in the tree.
      add({ kind: 'group', children })
      open.push(children)
    } else if (token === '}') {
      // In {x^}y the sign stays without an operand; otherwise y, outside the group, would become
      // its child.
      script = undefined
      open.pop()
      if (!open.length) return refuse('unbalanced braces')
    } else if (!script && (token === '^' || token === '_')) {
      const node = { kind: token === '^' ? ('sup' as const) : ('sub' as const) }
      add(node)
      // Set after add, which clears it.
      script = node
    } else {
      add({ kind: 'text', text: token })
    }
  }
  return open.length > 1 ? refuse('unbalanced braces') : { ok: true, ast }
}

function refuse(reason: string): TexParse {
  return { ok: false, reason, help: TEX_HELP }
}

/** Plain readable symbols, such as "√(x)". */
export function renderTex(ast: readonly TexNode[]): string {
  return safely(() => ast.map(render).join(''), '')
}

/**
 * Commands take no arguments here: \frac{a}{b} is a command and two groups side by side, which
 * gives /(a)(b).
 */
function render(node: TexNode): string {
  switch (node.kind) {
    case 'text':
      return node.text
    case 'group':
      return `(${node.children.map(render).join('')})`
    case 'cmd':
      return Object.hasOwn(TEX_COMMANDS, node.name) ? TEX_COMMANDS[node.name]! : node.name
    case 'sup':
    case 'sub':
      return (node.kind === 'sup' ? '^' : '_') + (node.child ? render(node.child) : '')
  }
}
