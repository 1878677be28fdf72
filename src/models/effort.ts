import { readDeviceText } from '#core/device-store'

/** How thorough answers are on this device, as the menu beside the composer has it. */
export function effort68(): 'deep' | 'fast' {
  return readDeviceText('vexora_effort68') === 'deep' ? 'deep' : 'fast'
}

/** What Pollinations is asked for. */
export function chatModel68(): string {
  return effort68() === 'deep' ? 'openai' : 'openai-fast'
}
