import { readDeviceText, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { shows } from '#core/shows'
import { type State, state } from '#core/state'
import { save } from '#core/storage'
import { whenBack } from '#core/user-is-back'
import { findId } from '#kit/page'
import { setSlider } from '#kit/slider'
import {
  DESKTOP_VIEWPORT76,
  effectiveLayout76,
  isDarkTheme,
  PHONE_VIEWPORT76,
  storedTheme76,
  type Theme,
  textSizePx76,
  themeKey,
} from '#settings/theme'

export const themeNames: Record<Theme, string> = { system: 'System', foryou: 'For You', dark: 'Dark', light: 'Light' }
const settingsSurfaces =
  '#settings, #settingsDesktop76, .appear, .voicelib, .custom, .connectors, .customconn, .subscreen76'

export function applyTheme76(theme: Theme): void {
  const look = theme === 'foryou' ? 'foryou' : isDarkTheme(theme) ? '' : 'light'
  document.documentElement.dataset.theme = look
  writeDeviceText(themeKey, theme)
  markTheme(theme)
  syncSettingsTheme76()
}

/** Settings wears its look on its own elements. */
export function syncSettingsTheme76(): void {
  const theme = storedTheme76()
  for (const surface of document.querySelectorAll<HTMLElement>(settingsSurfaces)) {
    surface.dataset.theme = isDarkTheme(theme) ? 'dark' : 'light'
    if (theme === 'foryou') surface.dataset.variant = 'foryou'
    else delete surface.dataset.variant
  }
  const value = findId('appearanceVal')
  if (value) value.textContent = themeNames[theme]
}

/** Brings the controls of the appearance up to date, each time they come into view. */
export function syncAppearance76(): void {
  markTheme(storedTheme76())
  syncTextSize76()
  syncSettingsTheme76()
}

const moved = 'vexora_theme_migrated705'

/** Once for each device, everyone begins with the look of the system; a choice made later stays. */
export function applyStoredTheme(): void {
  if (readDeviceText(moved) === null) {
    writeDeviceText(themeKey, 'system')
    writeDeviceText(moved, '1')
  }
  applyTheme76(storedTheme76())
  shows(syncTextSize76)
  syncTextSize76()
  followDeviceTheme()
}

/** While the system's look is chosen, the page follows the device, also when that has changed in the background. */
export function followDeviceTheme(): void {
  const follow = () => {
    if (storedTheme76() === 'system') applyTheme76('system')
  }
  window.matchMedia?.('(prefers-color-scheme: dark)').addEventListener('change', follow)
  whenBack(follow)
}

export function applyTextSize76(setting: unknown): void {
  state.textSize76 = wholeSetting(setting)
  save()
}

export function syncTextSize76(): void {
  const setting = wholeSetting(state.textSize76)
  const pixels = textSizePx76(setting)
  const { style } = document.documentElement
  const scale = (pixels / 16.5).toFixed(3)
  // The same size would still have the whole page styled anew.
  if (style.getPropertyValue('--ts') !== scale) style.setProperty('--ts', scale)
  for (const id of ['textSizeSlider76', 'textSizeSliderDesktop76']) {
    const slider = findId<HTMLInputElement>(id)
    if (!slider) continue
    setSlider(slider, setting)
  }
  for (const id of ['textSizeVal189', 'textSizeValD189']) {
    const readout = findId(id)
    if (readout) readout.textContent = `${Math.round(pixels)}px`
  }
}

/** Lays the page out for a desk or for a phone. The Android app follows, by loading the page anew. */
export function applyVexoraLayout(preference: unknown = state.layout76): void {
  if (isLayout(preference)) state.layout76 = preference
  // Unless the user has asked for the width of a desk, the page has that of the device, however it is turned.
  setVexoraDesktopViewport(state.layout76 === 'desktop')
  tellAndroidApp(effectiveLayout76())
}

/** The user's choice, which lasts. Any other word changes nothing. */
export function setLayout76(preference: unknown): void {
  if (!isLayout(preference)) return
  applyVexoraLayout(preference)
  save()
}

export function setVexoraDesktopViewport(isDesktop: boolean): void {
  let viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (!viewport) {
    viewport = document.createElement('meta')
    viewport.name = 'viewport'
    document.head.append(viewport)
  }
  viewport.content = isDesktop ? DESKTOP_VIEWPORT76 : PHONE_VIEWPORT76
  document.documentElement.classList.toggle('desktop-mode', isDesktop)
  document.documentElement.classList.toggle('mobile-mode', !isDesktop)
}

declare global {
  interface Window {
    /** The Android app's own mode. */
    VexoraMode?: { isDesktopMode?(): boolean; setDesktopMode?(isDesktop: boolean): void }
  }
}

let toldAndroidApp: 'desktop' | 'mobile' | null = null

/** It reloads the page at every change of its mode, so it hears only of a real one. */
function tellAndroidApp(layout: 'desktop' | 'mobile'): void {
  const { VexoraMode: app } = window
  if (!app?.isDesktopMode) return
  try {
    toldAndroidApp ??= app.isDesktopMode() ? 'desktop' : 'mobile'
  } catch {
    toldAndroidApp = layout
  }
  if (toldAndroidApp === layout) return
  toldAndroidApp = layout
  guard('Telling the Android app of the layout', () => app.setDesktopMode?.(layout === 'desktop'), undefined)
}

function markTheme(theme: Theme): void {
  for (const pill of document.querySelectorAll<HTMLElement>('.theme-pill76')) {
    pill.classList.toggle('selected', pill.dataset.theme === theme)
  }
}

function isLayout(value: unknown): value is State['layout76'] {
  return value === 'auto' || value === 'desktop' || value === 'mobile'
}

function wholeSetting(setting: unknown): number {
  return Math.min(100, Math.max(0, Math.round(Number(setting) || 0)))
}
