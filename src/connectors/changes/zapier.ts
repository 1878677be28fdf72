/*
 * Turns a request to run a Zapier action into the one change executeAction. The prepare step reads
 * the exposed actions, matches the user's words against them, and returns either a sentence for
 * the user or undefined once nothing is lacking. What it finds goes back into the shared values,
 * from which target and done later take the name, so both rely on prepare having run.
 */
import type { Changes, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { thingsNamed, whichOne } from '#connectors/changes/thing-meant'
import { listOf, recordOf } from '#rules/record'
import { cut, inQuotes, textOf } from '#rules/text'

const mostNamed = 5

/** Which of the actions that the user has set up there is meant, and what it is to do. */
async function findAction({ values, read, words }: Write): Promise<string | undefined> {
  const named = textOf(values.actionId).trim()
  if (!named) return 'Which Zapier action should run? Give me its name — for example, "send a Slack message".'
  const { ok, result, error, detail } = await read('listExposedActions')
  if (!ok) return failureIn(words, error, detail)
  const actions = listOf(recordOf(result).data)
    .map(recordOf)
    .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }))
  const found = thingsNamed(actions, named)
  const [action, ...others] = found
  // With no match, up to five names are told to choose from, or a dash if the list came back
  // empty.
  if (!action) {
    const names = actions.slice(0, mostNamed).map(({ name }) => name)
    return `I could not find a Zapier action called "${named}". The actions I can see are: ${names.join('; ') || '—'}.`
  }
  if (others.length > 0) return whichOne(words, 'action', named, found)
  // The id replaces the user's words before instructions are checked, so the action is settled
  // even when a question about them goes back.
  Object.assign(values, { actionId: action.id, called: action.name })
  return values.instructions
    ? undefined
    : 'What should that action do? Tell me in plain words — for example, "send a message to #general saying the build is done".'
}

export const zapier: Changes = {
  rows: {
    executeAction: {
      name: 'Run a Zapier action',
      warning: 'This runs the action for real — anything it does on the other service happens now.',
      corrects: 'instructions',
      proof: { kind: 'result', field: 'ran' },
      done({ values, answer }) {
        // Anything but text counts as no report, and so does blank text.
        const told = typeof answer.result === 'string' ? cut(answer.result.trim(), 200) : ''
        return told
          ? `Zapier says of "${values.called}": ${inQuotes(told)}`
          : `Zapier says that "${values.called}" has run. What came of it I can’t see from here.`
      },
    },
  },
  also: Object.fromEntries(
    ['run', 'runaction', 'trigger', 'triggeraction', 'runzap', 'triggerzap'].map((name) => [
      name,
      { op: 'executeAction' },
    ]),
  ),
  prepare: findAction,
  target: ({ values }) => textOf(values.called),
  unsaid: () => ['actionId'],
  place: () => ({}),
}
