import type { ScriptedModels } from './model-server'

/**
 * Lets the models plan a task in a browser: its goals, and then what is to be done where these words stand on the page.
 * The last rule is asked first.
 */
export function planTask(models: ScriptedModels, goals: object[]): (words: string, ...steps: object[]) => void {
  models.when(({ system }) => system.includes('You plan browser tasks'), { json: { goals } })
  return (words, ...steps) =>
    models.when(
      ({ system, question }) =>
        system.includes('You drive a browser') && question.split('URL: ').at(-1)!.includes(words),
      { json: { steps } },
    )
}
