/** A service whose models people use with a key of their own. */
export interface ModelService {
  readonly service: string
  readonly label: string
  readonly base: string
  /** Offered to whoever names the service alone. */
  readonly exampleModel: string
  readonly exampleDisplay: string
  /** Nobody has seen the service take this name yet. */
  readonly unresolved?: true
}

/** Page and server read this one table: a key goes to none but these addresses. */
export const MODEL_SERVICES: readonly ModelService[] = [
  {
    service: 'deepseek',
    label: 'DeepSeek',
    base: 'https://api.deepseek.com',
    exampleModel: 'deepseek-flash',
    exampleDisplay: 'DeepSeek V4.1 Flash',
  },
  {
    service: 'hilinkup',
    label: 'HiLinkUP',
    base: 'https://api.hilinkup.com/v1',
    exampleModel: 'deepseek/deepseek-flash',
    exampleDisplay: 'DeepSeek V4.1 Flash',
  },
  {
    service: 'groq',
    label: 'Groq',
    base: 'https://api.groq.com/openai/v1',
    exampleModel: 'openai/gpt-oss-120b',
    exampleDisplay: 'GPT-OSS 120B',
  },
  {
    service: 'openrouter',
    label: 'OpenRouter',
    base: 'https://openrouter.ai/api/v1',
    exampleModel: 'deepseek/deepseek-v4.1-flash-1017',
    exampleDisplay: 'DeepSeek V4.1 Flash',
  },
  {
    service: 'nvidia',
    label: 'NVIDIA',
    base: 'https://integrate.api.nvidia.com/v1',
    exampleModel: 'deepseek-ai/deepseek-v4.1-flash',
    exampleDisplay: 'DeepSeek V4.1 Flash',
    unresolved: true,
  },
]

/** Also those that have a way of their own: "I have an OpenAI key". */
export const keyServices: readonly string[] = [
  'OpenAI',
  'Anthropic',
  'Gemini',
  'Mistral',
  ...MODEL_SERVICES.map(({ label }) => label),
]

/** Further ones that everybody knows. */
const makers = [
  'api.openai.com',
  'api.anthropic.com',
  'generativelanguage.googleapis.com',
  'api.mistral.ai',
  'api.x.ai',
  'api.perplexity.ai',
  'api.cohere.com',
  'api.together.xyz',
  'api.elevenlabs.io',
  'api.deepgram.com',
]

export const isMaker = (host: string): boolean =>
  makers.includes(host) || MODEL_SERVICES.some((one) => hostOf(one) === host)

export const hostOf = ({ base }: Pick<ModelService, 'base'>): string => new URL(base).hostname
