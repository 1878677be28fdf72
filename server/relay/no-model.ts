import type { Code, LegFailure } from './failures'
import { type Leg, LOCAL } from './legs'

const findings: Partial<Record<Code, (address: string, leg: string) => string>> = {
  PROVIDER_DOWN: (address) => `Nothing answers at ${address}.`,
  PROVIDER_AUTH: (address, leg) =>
    `The server at ${address} doesn't accept the key in \`${leg === LOCAL ? 'MODEL' : leg.toUpperCase()}_KEY\`.`,
  MODEL_NOT_ALLOWED: (address) => `The server at ${address} answers, but has no model to offer yet.`,
}

/** Read by someone who has just started Vexora for the first time. */
export function howToConnect(legs: readonly Leg[], failures: readonly LegFailure[]): string {
  const found = failures.flatMap(({ leg: id, failure }) => {
    const leg = legs.find((leg) => leg.id === id)
    return leg ? [findings[failure.code]?.(leg.url, id) ?? ''] : []
  })
  return `Vexora is running, but no language model is connected to it yet. ${[...new Set(found)].join(' ')}

There are two ways to connect one:

- **On this computer:** start a local model server and load a model. Vexora finds it by itself at \`http://127.0.0.1:11434/v1\`.
- **Anywhere else:** write the address of any server with the chat-completions interface into the file \`.env\` in Vexora's folder, then start Vexora again:

\`\`\`ini
MODEL_URL=https://models.example/v1
MODEL_KEY=your key
MODEL_NAME=name of the model
\`\`\`

Then send your message once more.`
}
