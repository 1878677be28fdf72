import type { Environment } from '../../environment'
import { address } from './model-addresses'

export const names = { deepseek: 'DeepSeek', openai: 'OpenAI', anthropic: 'Anthropic' } as const
export type Name = keyof typeof names

/** A provider that the page speaks to in the provider's own form. */
export interface Provider {
  url: string
  key: string
  /** Takes files beforehand, so that a message can name them. */
  takesFiles: boolean
}

export type Providers = Partial<Record<Name, Provider>>

/** `DEEPSEEK_URL` with `DEEPSEEK_KEY`, and so on. Most addresses end in `/v1`. */
export function readProviders(environment: Environment): Providers {
  const found = Object.keys(names).flatMap((name) => {
    const text = (field: string) => environment[`${name.toUpperCase()}_${field}`]?.trim() ?? ''
    if (!text('URL') || !text('KEY')) return []
    const url = address(`${name.toUpperCase()}_URL`, text('URL'))
    return [[name, { url, key: text('KEY'), takesFiles: text('FILES') === 'on' }]]
  })
  return Object.fromEntries(found)
}
