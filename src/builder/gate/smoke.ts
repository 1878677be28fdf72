/*
 * Tries to confirm checklist items by having a model write one test script and running it beside
 * the project in a sandboxed shell. The script is judged by its text before it may run; afterwards
 * its output and exit code become a status for each item. Marks of the form `REQUIREMENT: id` hold
 * this together: the prompt asks for them, the check looks at the line below each, and a report is
 * put in at the same place. An item ends as pass or uncertain, never as fail.
 */
import { programsOf } from '#builder/check/programs'
import { openGateShell } from '#builder/gate/shell'
import { sourceBundle } from '#builder/gate/told-to-reviewer'
import { alone } from '#builder/gate/try-code'
import type { BuildJob, ChecklistItem, LaneResult } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import { extractBuiltFile } from '#builder/write/built-file'
import { buildSys20 } from '#builder/write/system-text'
import { cut } from '#rules/text'

/**
 * `kind` picks the project's files of a language, `mark` begins a comment in it and `say` prints.
 * The Node.js test ends in .cjs so that `require` works even where package.json declares ES
 * modules.
 */
const languages = {
  Python: { kind: /\.py$/i, file: '__vexora_gate_test.py', program: 'python3', mark: '#', say: 'print' },
  'Node.js': { kind: /\.[cm]?js$/i, file: '__vexora_gate_test.cjs', program: 'node', mark: '//', say: 'console.log' },
} as const
type Language = keyof typeof languages

const mostAttempts = 2
const testMs = 20_000

/**
 * Has a model write a small test that calls the program with real values, and runs it in the sandbox. Null where there is
 * none that says anything. A test that fails may be wrong itself, so it only leaves its things unconfirmed.
 */
export async function runCodeSmoke(
  job: BuildJob,
  items: readonly ChecklistItem[],
  stop?: AbortSignal,
): Promise<LaneResult['items'] | null> {
  const [start] = programsOf(job)
  // Packages would have to be installed a second time.
  if (!start || items.length === 0 || start.install) return null
  const { language } = start
  const test = await writeTest(job, items, language, stop)
  if (!test) return null
  const { file, program, say } = languages[language]
  // The test is laid over the project's files by name, so it lands in the folder where
  // openGateShell leaves the shell and can import its neighbours.
  const shell = await openGateShell(job, { [file]: withReports(test, say) }, stop)
  if (typeof shell === 'string') return null
  try {
    // `echo` hands over one empty line and then the end of the input, so a program that asks for
    // something while it is loaded is not left waiting for a user.
    const { code, out } = await shell.run(`echo | ${alone(`${program} ${file}`)}`, testMs)
    // A failed assertion ends Python or Node.js with 1. A null code means that the run was cut
    // off, and shells use 126 and above for commands that could not be run or were killed, so such
    // a run says nothing about the items.
    if (code === null || code >= 124) return null
    const reached = new Set(Array.from(out.matchAll(report), ([, id]) => id))
    return items.map(({ id }) => {
      // The script has a single exit code, so one failure leaves all items uncertain, even those
      // whose report was said before it.
      if (code !== 0) {
        return { id, status: 'uncertain', detail: `A test of it failed: ${cut(out.replace(report, '').trim(), 300)}` }
      }
      return reached.has(id)
        ? { id, status: 'pass', detail: `${language} smoke tests exited successfully.` }
        : { id, status: 'uncertain', detail: 'The test for it ended before it was tried.' }
    })
  } finally {
    await shell.close()
  }
}

/**
 * The id runs up to the first colon after it: `vexora-reached:R1:` gives R1. The blank or line
 * break behind it is taken along, so that removing the reports leaves no empty lines in the
 * detail. matchAll and replace keep no position in this shared pattern between calls.
 */
const report = /vexora-reached:(\S+?):\s?/g

/**
 * Has a test say which of its assertions it comes to. It also ends well when they stand in a function that nobody calls, or
 * when the program ends it while it is loaded.
 */
function withReports(test: string, say: string): string {
  const lines = test.split('\n')
  // From the last to the first, since an inserted line moves all that follow. With assertions at 2
  // and 5, putting one in at 5 leaves 2 where it was; the other way round, 5 would have become 6.
  for (const { id, place } of assertionsIn(lines).toReversed()) {
    // Python goes by indentation, so the report has to stand as deep as the assertion below it.
    // For R1 the line becomes `print("vexora-reached:R1:")`.
    const [indent] = /^\s*/.exec(lines[place]!)!
    lines.splice(place, 0, `${indent}${say}(${JSON.stringify(`vexora-reached:${id}:`)})`)
  }
  return lines.join('\n')
}

/** Each stands right below the mark of what it proves. */
function assertionsIn(lines: readonly string[]): { id: string; place: number }[] {
  return lines.flatMap((line, mark) => {
    // The mark needs a line to itself: `# REQUIREMENT: R1` gives R1, while further words after the
    // id make it an ordinary comment.
    const [, id] = /^\s*(?:#|\/\/)\s*REQUIREMENT:\s*(\S+)\s*$/.exec(line) ?? []
    // Takes the next line that is not blank, whatever it is. If that is a comment, it counts as
    // the assertion and later fails the check. A mark with nothing below it gives -1 and is
    // dropped.
    const place = id ? lines.findIndex((next, index) => index > mark && next.trim()) : -1
    return id && place > 0 ? [{ id, place }] : []
  })
}

/**
 * Gives an empty string where there is no usable test, which runCodeSmoke turns into null.
 */
async function writeTest(
  job: BuildJob,
  items: readonly ChecklistItem[],
  language: Language,
  stop?: AbortSignal,
): Promise<string> {
  const entries = Object.keys(job.files ?? {}).filter((path) => languages[language].kind.test(path))
  const ids = items.map(({ id }) => id)
  let prompt = promptFor(job, items, language, entries)
  for (let attempt = 0; attempt < mostAttempts && !stop?.aborted; attempt += 1) {
    const reply = await buildCall(prompt, buildSys20(), stop).catch(() => '')
    // A call that failed counts as an empty reply. It ends the attempts, as does UNSUPPORTED
    // anywhere in the reply; only a script that is missing from its reply or was rejected is asked
    // for again.
    if (!reply.trim() || /\bUNSUPPORTED\b/.test(reply)) return ''
    const test = extractBuiltFile(reply, languages[language].file)?.content
    if (test && smokeTestIsMeaningful83(test, language === 'Python', ids, entries)) return test
    // The correction is added to the first prompt and doesn't replace it, so the model still has
    // the source before it. After the second attempt no prompt follows.
    if (attempt === 0) prompt += correction
  }
  return ''
}

/**
 * The check in smokeTestIsMeaningful83 relies on what is asked for here: the project is imported
 * first, and each mark stands right above an assertion of one line. If one of the two is changed,
 * the other has to follow.
 */
function promptFor(
  job: BuildJob,
  items: readonly ChecklistItem[],
  language: Language,
  entries: readonly string[],
): string {
  const wanted = items.map(({ id, text, evidence, file }) => ({ id, requirement: text, evidence, file }))
  return `Write a temporary smoke-test script in ${language === 'Python' ? 'Python' : 'CommonJS JavaScript'} that runs inside a fresh Linux sandbox alongside the project files.

MANDATORY TEST REQUIREMENTS:
1. Import or require an actual project entry file. Use its real module name and actual exported functions/classes as established by the supplied project files.
2. Exercise the actual project code. Do not merely test standalone calculations or reproduce the expected results independently.
3. Every checklist item MUST have its own executable behavioral assertion.
4. Immediately before each assertion, write a comment identifying its checklist ID: ${languages[language].mark} REQUIREMENT: id.
5. Each assertion must call project code with concrete inputs and compare the returned observable result with a concrete expected value.
6. Never use assert True, assert 1 == 1, constant-only comparisons, placeholder assertions, or assertions that merely test that an object exists.
7. Do not count logging, print statements, console.assert, or successful imports as behavioral assertions.
8. Use only language built-ins. No network, credentials, or mutation outside the temporary test directory.
9. Do not invent project APIs. Inspect the supplied source and use actual available functions and interfaces.
10. If a requirement cannot be safely exercised, output exactly UNSUPPORTED rather than pretending to test it.
11. The first import or require in the script must be the project entry file.

TEST FORMAT:
One requirement marker immediately followed by its behavioral assertion. Repeat for every checklist item.
Use simple, single-line assertions so the gate can inspect them.

ENTRY FILES:
${entries.join(', ')}

SCOPE CHECKLIST:
${JSON.stringify(wanted)}

PROJECT FILES:
${JSON.stringify(sourceBundle(job))}

Return only one fenced code block containing the complete test script.`
}

const correction = `

PREVIOUS TEST REJECTED:
The previous test was vacuous. It did not provide a project-entry-point call and a behavioral assertion for every checklist requirement. Do not repeat that test. Inspect the actual project source again. Import the real entry module, call its actual operations with concrete inputs, and assert their concrete expected results. Use one REQUIREMENT marker immediately before each assertion. If this cannot be done safely, output exactly UNSUPPORTED.
`

/**
 * Drops folders and the ending: `app/main.py` and `./main` both give `main`. This lets an import
 * be compared with the project's paths.
 */
const stemOf = (path: string) =>
  path
    .split('/')
    .at(-1)!
    .replace(/\.(?:py|[cm]?js)$/i, '')

/** Whether a test calls the project for each thing that it is to prove, and compares what comes back. */
export function smokeTestIsMeaningful83(
  source: string,
  isPython: boolean,
  ids: readonly string[],
  entryFiles: readonly string[],
): boolean {
  const names = (isPython ? pythonNames : nodeNames)(source, new Set(entryFiles.map(stemOf)))
  // `every` is true for an empty list, so without this a test that is to prove nothing would pass
  // for a meaningful one.
  if (!names || ids.length === 0) return false
  const callsProject = (line: string) =>
    names.some((name) => {
      // `$` may stand in a JavaScript name, but in a pattern it would mean the end of the text.
      const own = name.replaceAll('$', '\\$')
      // The name has to begin where no longer name runs on, and be followed by a dot or a bracket.
      // For `add`, `add(1, 2)` counts and `padd(1, 2)` does not.
      return new RegExp(`(?<![\\w$])${own}(?:\\.|\\s*\\()`).test(line)
    })
  const lines = source.split('\n')
  const covered = assertionsIn(lines).flatMap(({ id, place }) => {
    const assertion = lines[place]!
    return callsProject(assertion) && (isPython ? comparesInPython : comparesInNode)(assertion) ? [id] : []
  })
  return ids.every((id) => covered.includes(id))
}

/**
 * The call has to come before the comparison: `assert main.add(1, 2) == 3` fits, `assert 3 ==
 * main.add(1, 2)` does not.
 */
const comparesInPython = (line: string) =>
  /^\s*assert\s/.test(line) && /\w\s*\([^)]*\).*?(?:[=!<>]=|[<>])\s*\S/.test(line)
/**
 * The four named methods compare by themselves, while a bare `assert(` needs a comparison sign in
 * its line. `assert.ok(...)` fits neither.
 */
const comparesInNode = (line: string) =>
  /assert\.(?:strictEqual|deepStrictEqual|equal|notEqual)\s*\(/.test(line) ||
  (/^\s*assert\s*\(/.test(line) && /[=!]==?|[<>]=?/.test(line))

/** By which names the project is called; null when the first import isn't of the project. */
function pythonNames(source: string, stems: ReadonlySet<string>): string[] | null {
  // Without the `g` flag the first match in the text is taken, which is how the order of the
  // imports comes to matter.
  const [, from, list, plain] =
    /^[ \t]*(?:from[ \t]+(\w+)[ \t]+import[ \t]+([^#\n]+)|import[ \t]+(\w+))/m.exec(source) ?? []
  const module = from ?? plain
  if (!module || !stems.has(module)) return null
  // `from main import add as plus, sub` gives main, plus and sub: the module and the names it has
  // in the test.
  return [module, ...namesIn(list ?? '', /\s+as\s+/)]
}

function nodeNames(source: string, stems: ReadonlySet<string>): string[] | null {
  // Finds the first declaration that requires something, with either one name or a list in braces.
  // `const { add: plus } = require('./main')` gives the braces and `./main`, and from them the
  // name `plus`.
  const required = /\b(?:const|let|var)\s+([\w$]+|\{[^}]*\})\s*=\s*require\(\s*["']([^"']+)["']\s*\)/.exec(source)
  if (!required || !stems.has(stemOf(required[2]!))) return null
  const bound = required[1]!
  return bound.startsWith('{') ? namesIn(bound.slice(1, -1), /\s*:\s*/) : [bound]
}

/**
 * What stands last after the alias sign is the local name. A `*` or an empty piece is no name and
 * is left out, so that it doesn't end up in the pattern of callsProject.
 */
const namesIn = (list: string, alias: RegExp) =>
  list.split(',').flatMap((one) => {
    const name = one.replace(/[()]/g, '').trim().split(alias).at(-1)!
    return /^[a-z_$][\w$]*$/i.test(name) ? [name] : []
  })
