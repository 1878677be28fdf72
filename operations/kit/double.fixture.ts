import type { Adapters } from '#operations/kit/adapters'

/** For tests: adapters that note how they are called. An error is thrown, a function answers itself, all else is the answer. */
export function scripted(answers: Readonly<Record<string, unknown>>): { adapters: Adapters; calls: unknown[][] } {
  const calls: unknown[][] = []
  const adapters = Object.entries(answers).map(([name, answer]) => [
    name,
    (...given: unknown[]) => {
      calls.push([name, ...given])
      if (answer instanceof Error) throw answer
      return typeof answer === 'function' ? answer(...given) : answer
    },
  ])
  return { adapters: Object.fromEntries(adapters), calls }
}
