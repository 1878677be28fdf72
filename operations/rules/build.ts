import type { Files } from '#rules/builds/missing-files'
import { isRecord } from '#rules/record'
import { safely, textOf } from '#rules/text'

/** "not-tested" is an answer of its own: a build whose tests never ran has not passed them. */
export type TestVerdict = 'passed' | 'failed' | 'not-tested'

export interface TestCounts {
  passed?: number
  failed?: number
  /** No test could run. */
  unavailable?: boolean
}

export function verdictFor(counts: TestCounts | null | undefined): TestVerdict {
  const { passed = 0, failed = 0, unavailable } = counts ?? {}
  if (unavailable) return 'not-tested'
  if (failed > 0) return 'failed'
  return passed > 0 ? 'passed' : 'not-tested'
}

export const BUILD_BUDGETS = {
  maxFiles: 24,
  /** Repairs while a build is verified. */
  maxFixRounds: 1,
  /** The page runs no test suite. */
  maxTestRounds: 0,
  /** Characters in one file. */
  maxFileChars: 2_000_000,
} as const

export interface BudgetCheck {
  files: number
  over: boolean
  maxFiles: number
  /** What to tell the user when the plan is refused. */
  note: string
}

export function budgetCheck(count: number): BudgetCheck {
  const { maxFiles } = BUILD_BUDGETS
  const files = Number(count) || 0
  const over = files > maxFiles
  const note = `This plan has ${files} files — over the ${maxFiles}-file budget for one build, so it is refused at plan time; split it into smaller builds.`
  return { files, over, maxFiles, note: over ? note : '' }
}

/** Changes when a file comes, goes or gets another length. */
export function projectBriefFingerprint(files: Files | readonly (readonly [path: string, length: number])[]): string {
  return safely(() => {
    const sizes = isRecord(files)
      ? Object.entries(files).map(([path, content]) => [path, textOf(content).length] as const)
      : files
    const lines = sizes.map(([path, length]) => `${path}:${Number(length) || 0}`)
    return djb2(lines.sort().join('|')).toString(16)
  }, '')
}

function djb2(text: string): number {
  let hash = 5381
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(index)) >>> 0
  return hash
}
