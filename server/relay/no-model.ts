import type { LegFailure, ModelFailure } from './failures'
import { type Leg, LOCAL } from './legs'
import { listModels } from './model-server'

/**
 * What the user can do where no model answers. `set` are the servers that were named where Vexora is started; another one
 * was connected on the page.
 */
export async function howToConnect(
  legs: readonly Leg[],
  set: readonly Leg[],
  failures: readonly LegFailure[],
  signal: AbortSignal,
): Promise<string> {
  const all = failures.flatMap(({ leg: id, failure }) => {
    const leg = legs.find((leg) => leg.id === id)
    return leg ? { leg, isOnPage: !set.includes(leg), failure } : []
  })
  const findings = [...new Set(await Promise.all(all.map((one) => findingFor(one, signal))))].join(' ')
  // A server that is there, or was, wants no other in its place.
  const isConnected = ({ leg, isOnPage, failure }: Finding) =>
    isOnPage || failure.code === 'PROVIDER_AUTH' || (failure.code === 'MODEL_NOT_ALLOWED' && leg.model !== '')
  if (all.some(isConnected)) return `${findings}\n\nThen press "Try again".`
  return `Vexora is running, but no language model is connected to it yet. ${findings}

There are three ways to connect one:

- **On this page:** open ${onPage}, and type the address of a model server and its key.
- **On this computer:** start a local model server and load a model. Vexora finds it by itself at \`http://127.0.0.1:11434/v1\`.
- **Anywhere else:** write the address of any server with the chat-completions interface into the file \`.env\` in Vexora's folder, then start Vexora again:

\`\`\`ini
MODEL_URL=https://models.example/v1
MODEL_KEY=your key
MODEL_NAME=name of the model
\`\`\`

Then press "Try again".`
}

interface Finding {
  leg: Leg
  /** It was connected on the page, and not where Vexora is started. */
  isOnPage: boolean
  failure: ModelFailure
}

const onPage = '[Settings → Models](vexora://models)'

/** What stands in the way, with the place where it is put right. */
async function findingFor({ leg, isOnPage, failure }: Finding, signal: AbortSignal): Promise<string> {
  const { url, model } = leg
  const isLocal = leg.id === LOCAL
  const place = (name: string) => (isOnPage ? onPage : `\`${isLocal ? 'MODEL' : leg.id.toUpperCase()}_${name}\``)
  if (failure.finding === 'stranger') {
    return `What answers at ${url} is no server for language models: look at the address in ${place('URL')}. Most end in \`/v1\`.`
  }
  if (failure.finding === 'no handshake') {
    const other = url.startsWith('https') ? 'http' : 'https'
    return `The server at ${url} can't be talked to under this kind of address: try \`${other}://\` in ${place('URL')}.`
  }
  if (failure.code === 'PROVIDER_DOWN') {
    return `Nothing answers at ${url}.${isOnPage ? ` Start the model server there, or connect another one in ${onPage}.` : ''}`
  }
  if (failure.code === 'PROVIDER_AUTH') return `The server at ${url} doesn't accept the key in ${place('KEY')}.`
  if (failure.code !== 'MODEL_NOT_ALLOWED') return ''
  if (!model) return `The server at ${url} answers, but has no model to offer yet.`
  const offered = await listModels(leg, signal).catch(() => [])
  const others = offered.slice(0, 10).map((name) => `\`${name}\``)
  const missing = isOnPage
    ? `Your server at ${url} no longer has \`${model}\`.`
    : `The server at ${url} has no model called \`${model}\`, the name in ${place(isLocal ? 'NAME' : 'MODEL')}.`
  return others.length > 0 ? `${missing} It offers ${others.join(', ')}. Choose one in ${onPage}.` : missing
}
