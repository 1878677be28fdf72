export interface ModelLeg {
  /** The relay's name for this way to a model. */
  readonly leg: string
  readonly label: string
  readonly models: readonly string[]
}

/** What is known of a model. What is missing is not known. */
export interface ModelFacts {
  /** All its parameters, and those that work on each token. */
  readonly params?: string
  readonly paramsActive?: string
  /** How many tokens it takes in at once. */
  readonly ctx?: number
  readonly supportsTools?: boolean
  readonly supportsImages?: boolean
  readonly openWeights?: 'open' | 'closed'
  readonly maxOutputTokens?: number
  readonly defaultReasoningEffort?: string
  /** Its provider is adding room for it, as far as was known when this table was written. */
  readonly capacity?: 'adding'
}

interface Entry {
  leg: string
  label: string
  /** Holds for each of its models, unless the model's own row says otherwise. */
  all?: ModelFacts
  models: Record<string, ModelFacts>
}

/** Page and relay read this one table. The order counts, and no model stands twice, so a model names its leg. */
const entries: Entry[] = [
  { leg: 'pollinations', label: 'Pollinations', models: { openai: {}, 'openai-fast': {} } },
  { leg: 'gemini', label: 'Gemini', models: { 'gemini-2.5-flash': {} } },
  {
    leg: 'groq',
    label: 'Groq',
    models: { 'openai/gpt-oss-120b': { params: '120B' }, 'openai/gpt-oss-20b': { params: '20B' } },
  },
  { leg: 'toptools', label: 'Top Tools', models: { 'Top-Tools-Ai-Pro': {} } },
  {
    leg: 'tokenharbor',
    label: 'Token Harbor',
    models: {
      'deepseek-v4.1-flash:free': { params: '552B', paramsActive: '16B', openWeights: 'open' },
      'mimo-v2.6-flash:free': {},
    },
  },
  { leg: 'zai', label: 'Z.ai', models: { 'glm-4.5-flash': {} } },
  {
    leg: 'workersai',
    label: 'Workers AI',
    models: {
      '@cf/meta/llama-3.1-8b-instruct-fp8-fast': { params: '8B' },
      '@cf/meta/llama-3.3-70b-instruct-fp8-fast': { params: '70B' },
    },
  },
  {
    leg: 'openrouter',
    label: 'OpenRouter',
    all: { supportsTools: true, supportsImages: false, openWeights: 'open' },
    models: {
      'google/gemma-4-26b-a4b-it:free': { params: '25.2B', paramsActive: '3.8B', ctx: 262_144, supportsImages: true },
      'nvidia/nemotron-3.5-super-vl:free': {
        params: '120B',
        paramsActive: '12B',
        ctx: 1_000_000,
        supportsImages: true,
      },
      'google/gemma-4-31b-it:free': { params: '30.7B', ctx: 262_144, supportsImages: true },
      'nvidia/nemotron-3.5-lightning:free': { params: '30B', paramsActive: '3B', ctx: 1_000_000 },
      'baidu/ernie-5.5-flash-preview:free': { params: '280B', paramsActive: '14B', ctx: 1_024_000 },
      'particle-ai/particle-1:free': { ctx: 1_048_576, supportsImages: true, openWeights: 'closed' },
      'nvidia/nemotron-3-ultra-550b-a55b:free': { params: '550B', paramsActive: '55B', ctx: 1_000_000 },
      'nvidia/nemotron-3-nano-omni-30b-a3b-reasoning:free': {
        params: '31B',
        paramsActive: '3B',
        ctx: 256_000,
        supportsImages: true,
      },
      'liquid/lfm-3-1.7b:free': { params: '1.73B', ctx: 262_144 },
      'moonshotai/kimi-k3.1-pro': {
        params: '2.8T',
        paramsActive: '104B',
        ctx: 1_048_576,
        supportsImages: true,
        maxOutputTokens: 16_000,
      },
      'deepseek/deepseek-v4.1-flash-1017': {
        params: '552B',
        paramsActive: '16B',
        ctx: 1_048_576,
        supportsImages: true,
      },
      'deepseek/deepseek-v4-pro-0813': { params: '1.65T', paramsActive: '49B', ctx: 1_048_576 },
      'deepseek/deepseek-v4-flash-0731': { params: '284B', paramsActive: '13B', ctx: 1_048_576 },
      'qwen/qwen3.8-flash': { params: '125B', paramsActive: '6B', ctx: 1_000_000, supportsImages: true },
      'qwen/qwen3.8-27b': { params: '27B', ctx: 1_024_000, supportsImages: true, defaultReasoningEffort: 'low' },
      'mistralai/mistral-large-4-0': {
        params: '1.05T',
        paramsActive: '52B',
        ctx: 1_048_576,
        supportsImages: true,
        maxOutputTokens: 16_000,
      },
      'z-ai/glm-5.3-flash': {
        params: '320B',
        paramsActive: '18B',
        ctx: 1_048_576,
        supportsImages: true,
        defaultReasoningEffort: 'low',
      },
      'z-ai/glm-5.3': { params: '753B', paramsActive: '40B', ctx: 1_048_576, maxOutputTokens: 16_000 },
      'z-ai/glm-5.2': { params: '744B', paramsActive: '40B', ctx: 1_048_576, capacity: 'adding' },
      'meta/muse-glimmer-30b': { params: '29.6B', ctx: 131_072, supportsImages: true },
      'meta/muse-spark-open': {
        params: '816B',
        paramsActive: '42B',
        ctx: 1_048_576,
        supportsImages: true,
        maxOutputTokens: 16_000,
      },
      'reflection/beam-1.0-501b-a23b': { params: '501B', paramsActive: '23B', ctx: 1_048_576 },
      'thinkingmachines/inkling': {
        params: '975B',
        paramsActive: '41B',
        ctx: 1_048_576,
        supportsImages: true,
        maxOutputTokens: 16_000,
      },
      'thinkingmachines/inkling-small': { params: '276B', paramsActive: '12B', ctx: 524_288, supportsImages: true },
      'tencent/hy4-preview': { params: '770B', paramsActive: '49B', ctx: 1_048_576 },
      'xiaomi/mimo-v2.6-pro': { params: '1.02T', paramsActive: '42B', ctx: 1_048_576, supportsImages: true },
      'inclusionai/ling-3.0-flash-vl': { params: '124B', paramsActive: '5.5B', ctx: 131_072, supportsImages: true },
      'liquid/lfm-2.5-24b-a2b': { params: '24B', paramsActive: '2.45B', ctx: 128_000 },
      'minimax/minimax-m3': {
        params: '428B',
        paramsActive: '23B',
        ctx: 1_048_576,
        supportsImages: true,
        capacity: 'adding',
      },
      'minimax/minimax-m3.1-flash': { params: '428B', paramsActive: '23B', ctx: 1_048_576, supportsImages: true },
    },
  },
  {
    leg: 'opencode',
    label: 'OpenCode',
    models: {
      'big-pickle': {},
      'beam-free': {},
      'deepseek-v4.1-flash-free': { params: '552B', paramsActive: '16B', openWeights: 'open' },
    },
  },
  { leg: 'custom', label: 'Custom', models: { custom: {} } },
]

export const MODEL_LEGS: readonly ModelLeg[] = entries.map(({ leg, label, models }) => ({
  leg,
  label,
  models: Object.keys(models),
}))

/** By model. */
export const MODEL_META156_RAW: ReadonlyMap<string, ModelFacts & { readonly leg: string }> = new Map(
  entries.flatMap(({ leg, all, models }) =>
    Object.entries(models).map(([model, own]) => [model, { leg, ...all, ...own }] as const),
  ),
)

/** The server that the user has connected. Its models are not in the table. */
export const OWN_SERVER = 'local'

/** A service of the table may have a model of the same name, so a chosen one of the own server says where it is. */
export function ownModelId(name: string): string {
  return `${OWN_SERVER}:${name}`
}

/** What the own server calls a model, or nothing for one of any other service. */
export function nameAtOwnServer(model: string): string {
  const start = ownModelId('')
  return model.startsWith(start) ? model.slice(start.length) : ''
}

/** Servers list these as well, and they make numbers, pictures or sound of a text. */
export function canTalk(name: string): boolean {
  return !/embed|rerank|moderation|whisper|transcri|\btts\b|dall-e|image|audio|realtime|sora/i.test(name)
}

/** A provider that the relay only holds the key for. Its models aren't in the table either. */
export const PROVIDER = 'provider'

export function providerModelId(route: string, name: string): string {
  return `${PROVIDER}:${route}/${name}`
}

/** The route of a provider's model, and what the provider calls it. */
export function atProvider(model: string): { route: string; name: string } | null {
  const [, route, name] = /^provider:([^/]+)\/(.+)$/s.exec(model) ?? []
  return route && name ? { route, name } : null
}

/** The leg that serves a model, or null for one that nobody knows. */
export function legOfModel(model: string): string | null {
  if (atProvider(model)) return PROVIDER
  return nameAtOwnServer(model) ? OWN_SERVER : (MODEL_META156_RAW.get(model)?.leg ?? null)
}
