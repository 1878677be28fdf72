export interface ModelLeg {
  /** The relay's name for this way to a model. */
  readonly leg: string
  readonly label: string
  readonly models: readonly string[]
}

/** Page and relay read this one table. The order counts, and no model stands twice, so a model names its leg. */
export const MODEL_LEGS: readonly ModelLeg[] = [
  { leg: 'pollinations', label: 'Pollinations', models: ['openai', 'openai-fast'] },
  { leg: 'gemini', label: 'Gemini', models: ['gemini-2.5-flash'] },
  { leg: 'groq', label: 'Groq', models: ['openai/gpt-oss-120b', 'openai/gpt-oss-20b'] },
  { leg: 'toptools', label: 'Top Tools', models: ['Top-Tools-Ai-Pro'] },
  { leg: 'tokenharbor', label: 'Token Harbor', models: ['deepseek-v4.1-flash:free', 'mimo-v2.6-flash:free'] },
  { leg: 'zai', label: 'Z.ai', models: ['glm-4.5-flash'] },
  {
    leg: 'workersai',
    label: 'Workers AI',
    models: ['@cf/meta/llama-3.1-8b-instruct-fp8-fast', '@cf/meta/llama-3.3-70b-instruct-fp8-fast'],
  },
  {
    leg: 'openrouter',
    label: 'OpenRouter',
    models: [
      'google/gemma-4-26b-a4b-it:free',
      'nvidia/nemotron-3.5-super-vl:free',
      'google/gemma-4-31b-it:free',
      'nvidia/nemotron-3.5-lightning:free',
      'baidu/ernie-5.5-flash-preview:free',
      'particle-ai/particle-1:free',
      'nvidia/nemotron-3-ultra-550b-a55b:free',
      'nvidia/nemotron-3-nano-omni-30b-a3b-reasoning:free',
      'liquid/lfm-3-1.7b:free',
      'moonshotai/kimi-k3.1-pro',
      'deepseek/deepseek-v4.1-flash-1017',
      'deepseek/deepseek-v4-pro-0813',
      'deepseek/deepseek-v4-flash-0731',
      'qwen/qwen3.8-flash',
      'qwen/qwen3.8-27b',
      'mistralai/mistral-large-4-0',
      'z-ai/glm-5.3-flash',
      'z-ai/glm-5.3',
      'z-ai/glm-5.2',
      'meta/muse-glimmer-30b',
      'meta/muse-spark-open',
      'reflection/beam-1.0-501b-a23b',
      'thinkingmachines/inkling',
      'thinkingmachines/inkling-small',
      'tencent/hy4-preview',
      'xiaomi/mimo-v2.6-pro',
      'inclusionai/ling-3.0-flash-vl',
      'liquid/lfm-2.5-24b-a2b',
      'minimax/minimax-m3',
      'minimax/minimax-m3.1-flash',
    ],
  },
  { leg: 'opencode', label: 'OpenCode', models: ['big-pickle', 'beam-free', 'deepseek-v4.1-flash-free'] },
  { leg: 'custom', label: 'Custom', models: ['custom'] },
]

/** The leg that serves a model, or null for one that the table doesn't know. */
export function legOfModel(model: string): string | null {
  return MODEL_LEGS.find((entry) => entry.models.includes(model))?.leg ?? null
}
