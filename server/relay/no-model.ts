import type { LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './legs'
import { listModels } from './model-server'

/** Read by someone who has just started Vexora for the first time. */
export async function howToConnect(
  legs: readonly Leg[],
  failures: readonly LegFailure[],
  signal: AbortSignal,
): Promise<string> {
  const found = await Promise.all(
    failures.map(({ leg: id, failure }) => {
      const leg = legs.find((leg) => leg.id === id)
      return leg ? findingFor(leg, failure, signal) : ''
    }),
  )
  return `Vexora is running, but no language model is connected to it yet. ${[...new Set(found)].join(' ')}

There are three ways to connect one:

- **On this page:** open Settings → Models, and type the address of a model server and its key.
- **On this computer:** start a local model server and load a model. Vexora finds it by itself at \`http://127.0.0.1:11434/v1\`.
- **Anywhere else:** write the address of any server with the chat-completions interface into the file \`.env\` in Vexora's folder, then start Vexora again:

\`\`\`ini
MODEL_URL=https://models.example/v1
MODEL_KEY=your key
MODEL_NAME=name of the model
\`\`\`

Then press "Try again".`
}

/** What stands in the way, with the setting that it depends on. */
async function findingFor(leg: Leg, failure: ModelFailure, signal: AbortSignal): Promise<string> {
  const { url, model } = leg
  const isLocal = leg.id === LOCAL
  const setting = (name: string) => `\`${isLocal ? 'MODEL' : leg.id.toUpperCase()}_${name}\``
  if (failure.finding === 'stranger') {
    return `What answers at ${url} is no server for language models: look at the address in ${setting('URL')}. Most end in \`/v1\`.`
  }
  if (failure.finding === 'no handshake') {
    const other = url.startsWith('https') ? 'http' : 'https'
    return `The server at ${url} can't be talked to under this kind of address: try \`${other}://\` in ${setting('URL')}.`
  }
  if (failure.code === 'PROVIDER_DOWN') return `Nothing answers at ${url}.`
  if (failure.code === 'PROVIDER_AUTH') return `The server at ${url} doesn't accept the key in ${setting('KEY')}.`
  if (failure.code !== 'MODEL_NOT_ALLOWED') return ''
  if (!model) return `The server at ${url} answers, but has no model to offer yet.`
  const offered = await listModels(leg, signal).catch(() => [])
  const others = offered.slice(0, 10).map((name) => `\`${name}\``)
  const missing = `The server at ${url} has no model called \`${model}\`, the name in ${setting(isLocal ? 'NAME' : 'MODEL')}.`
  return others.length > 0 ? `${missing} It offers ${others.join(', ')}.` : missing
}
