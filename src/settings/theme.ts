import { readDeviceText } from '#core/device-store'
import { state } from '#core/state'
import { matches } from '#kit/screen-size'

export const themeKey = 'vexora_theme'
const themes = ['system', 'foryou', 'dark', 'light'] as const
export type Theme = (typeof themes)[number]

export function prefersDark76(): boolean {
  return matches('(prefers-color-scheme: dark)')
}

export function storedTheme76(): Theme {
  const stored = readDeviceText(themeKey)
  return themes.find((theme) => theme === stored) ?? 'system'
}

/** "For You" is always light, whatever the device prefers. */
export function isDarkTheme(theme: Theme): boolean {
  return theme === 'dark' || (theme === 'system' && prefersDark76())
}

/** 13 to 22 pixels, of which the setting from 0 to 100 picks one. */
export function textSizePx76(setting: unknown): number {
  return 13 + (Math.min(100, Math.max(0, Number(setting) || 0)) / 100) * 9
}

/** As the page itself has it: whoever needs larger letters takes two fingers. */
export const PHONE_VIEWPORT76 = 'width=device-width, initial-scale=1.0, interactive-widget=resizes-content'
export const DESKTOP_VIEWPORT76 =
  'width=1280, initial-scale=1.0, minimum-scale=0.25, maximum-scale=5.0, user-scalable=yes'

export function effectiveLayout76(): 'desktop' | 'mobile' {
  if (state.layout76 !== 'auto') return state.layout76
  return matches('(min-width: 1024px)') ? 'desktop' : 'mobile'
}
