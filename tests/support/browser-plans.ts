import type { Asked, ScriptedModels } from './model-server'

export const isPlanning = ({ system }: Asked): boolean => system.includes('You plan browser tasks')

/**
 * Lets the models plan a task in a browser: its goals, and then what is to be done where these words stand on the page.
 * The last rule is asked first. What it answers in the end, pages bear out.
 */
export function planTask(models: ScriptedModels, goals: object[]): (words: string, ...steps: object[]) => void {
  models.when(isPlanning, { json: { goals } })
  // Its answers are true, and it presses nothing by mistake.
  const reads = ({ question }: Asked) => question.includes('This is what web pages have shown')
  models.when(reads, ({ question }) =>
    [...question.matchAll(/^\d+\. (.*)$/gm)]
      .map(([, claim]) => (/^By “|single word/.test(claim!) ? 'no' : 'yes'))
      .join(' '),
  )
  return (words, ...steps) =>
    models.when(
      ({ system, question }) =>
        system.includes('You drive a browser') && question.split('URL: ').at(-1)!.includes(words),
      { json: { steps } },
    )
}
