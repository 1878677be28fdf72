/*
 * Builds ready-to-paste snippets for calling Vexora's public API from the user's own programs. The
 * base address and the list of model names feed everything: examples() puts them into the curl
 * calls for models, chat and streaming, and openCode() turns each name into an entry with its
 * limits. The key itself never appears, only a variable or a placeholder for it.
 */
import { modelList } from '#assistant/model-list'
import { PUBLIC_API } from '#core/config'
import { modelMeta156 } from '#models/model-facts'
import { RELAY65 } from '#relay/deployment'
import { nameAtOwnServer } from '#rules/wire/models-by-service'

/** Where the user's own programs reach Vexora. */
export function pubApiBase162(): string {
  return PUBLIC_API || `${RELAY65}/v1`
}

/** What programs may ask for, as the relay calls it. The models of this device's own keys stay with the device. */
export function pubApiModels162(): string[] {
  // A row for which nameAtOwnServer gives nothing keeps its own id. Two rows may end up with one
  // name, which the Set below then lists once, at its first place.
  const ids = modelList(null).groups.flatMap(({ rows }) => rows.map(({ id }) => nameAtOwnServer(id) || id))
  return [...new Set(ids.filter((id) => id !== 'custom' && !id.startsWith('vault87:')))]
}

/** Each works as it stands, once the key is in the environment. */
export function examples() {
  const base = pubApiBase162()
  // With an empty list the curl examples still need some model, so 'openai' stands in.
  const [model = 'openai'] = pubApiModels162()
  // What is passed as more lands right before the closing brace, so it has to begin with a comma,
  // as ', "stream": true' does.
  const chat = (more = '') =>
    [
      `curl ${base}/chat/completions \\`,
      '  -H "Authorization: Bearer $VEXORA_API_KEY" \\',
      '  -H "Content-Type: application/json" \\',
      `  -d '{"model": "${model}", "messages": [{"role": "user", "content": "Hello"}]${more}}'`,
    ].join('\n')
  return {
    models: `curl ${base}/models \\\n  -H "Authorization: Bearer $VEXORA_API_KEY"`,
    chat: chat(),
    stream: chat(', "stream": true'),
    openCode: JSON.stringify(openCode(base), null, 2),
    pi: `export VEXORA_API_KEY="paste-your-key-here"\n# Point Pi at ${base} -- it reads the key from VEXORA_API_KEY.`,
  }
}

function openCode(base: string): object {
  const vexora = {
    id: 'vexora',
    npm: '@ai-sdk/openai-compatible',
    name: 'Vexora',
    options: { baseURL: base, apiKey: 'YOUR_KEY_HERE' },
    models: Object.fromEntries(pubApiModels162().map((id) => [id, agentModel(id)])),
  }
  return { provider: { vexora } }
}

function agentModel(id: string): object {
  const { ctx: context, maxOutputTokens: output, defaultReasoningEffort } = modelMeta156(id)
  // A limit that is missing or 0 is left out, and with neither known the entry gets no limit field
  // at all.
  const limit = { ...(context && { context }), ...(output && { output }) }
  return {
    name: id,
    ...(Object.keys(limit).length > 0 && { limit }),
    effort: ['off', 'low', 'high', 'max'],
    ...(defaultReasoningEffort && { default_effort: defaultReasoningEffort }),
  }
}
