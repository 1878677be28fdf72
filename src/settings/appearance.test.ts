import { beforeEach, describe, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import {
  applyTextSize76,
  applyTheme76,
  applyVexoraLayout,
  followDeviceTheme,
  setLayout76,
  syncAppearance76,
  syncTextSize76,
} from '#settings/appearance'
import { effectiveLayout76, storedTheme76 } from '#settings/theme'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'

const dark = '(prefers-color-scheme: dark)'
const root = document.documentElement
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!

beforeEach(() => {
  freshState()
  document.body.innerHTML = `
    <div id="settings"></div><span id="appearanceVal"></span>
    ${['system', 'foryou', 'dark', 'light'].map((name) => `<button class="theme-pill76" data-theme="${name}"></button>`).join('')}
    <input type="range" id="textSizeSlider76"><span id="textSizeVal189"></span>`
})

describe('the look', () => {
  test.each([
    ['system', dark, '', 'dark', undefined, 'System'],
    ['system', '', 'light', 'light', undefined, 'System'],
    ['dark', '', '', 'dark', undefined, 'Dark'],
    ['light', dark, 'light', 'light', undefined, 'Light'],
    ['foryou', dark, 'foryou', 'light', 'foryou', 'For You'],
  ] as const)('"%s" on a device with "%s"', (theme, device, page, settings, variant, name) => {
    deviceWith(device)
    applyTheme76(theme)
    expect([root.dataset.theme, storedTheme76()]).toEqual([page, theme])
    expect([find('#settings').dataset.theme, find('#settings').dataset.variant]).toEqual([settings, variant])
    expect(find('#appearanceVal').textContent).toBe(name)
    expect(find('.selected').dataset.theme).toBe(theme)
  })

  test('any other word in the store counts as the look of the system', () => {
    localStorage.setItem('vexora_theme', 'purple')
    expect(storedTheme76()).toBe('system')
  })

  test('follows the device while the look of the system is chosen', () => {
    applyTheme76('system')
    followDeviceTheme()
    const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
    deviceWith(dark)
    comeBack()
    expect(root.dataset.theme).toBe('')
    applyTheme76('light')
    comeBack()
    expect(root.dataset.theme).toBe('light')
  })
})

test.each([
  [0, 0, '0.788', '13px'],
  [45, 45, '1.033', '17px'],
  [50, 50, '1.061', '18px'],
  [150, 100, '1.333', '22px'],
  [44.5, 45, '1.033', '17px'],
  [-5, 0, '0.788', '13px'],
  ['abc', 0, '0.788', '13px'],
])('the text size %s', (setting, stored, scale, shown) => {
  applyTextSize76(setting)
  syncTextSize76()
  expect([state.textSize76, root.style.getPropertyValue('--ts')]).toEqual([stored, scale])
  expect([find('#textSizeVal189').textContent, (find('#textSizeSlider76') as HTMLInputElement).value]).toEqual([
    shown,
    String(stored),
  ])
  syncAppearance76()
  expect(find('#textSizeSlider76').style.getPropertyValue('--p')).toBe(`${stored}%`)
})

describe('the layout', () => {
  const wide = '(min-width: 1024px)'
  const viewport = () => document.querySelector<HTMLMetaElement>('meta[name="viewport"]')!.content

  test.each([
    ['auto', wide, 'desktop'],
    ['auto', '', 'mobile'],
    ['mobile', wide, 'mobile'],
    ['desktop', '', 'desktop'],
  ] as const)('"%s" on a screen of "%s"', (preference, width, layout) => {
    deviceWith(width)
    setLayout76(preference)
    setLayout76('sideways')
    expect([state.layout76, effectiveLayout76()]).toEqual([preference, layout])
    expect(root.classList.contains(preference === 'desktop' ? 'desktop-mode' : 'mobile-mode')).toBe(true)
    expect(viewport()).toContain(preference === 'desktop' ? 'width=1280' : 'width=device-width')
    expect(viewport()).not.toMatch(/maximum-scale=1|user-scalable=no/)
  })

  test('is measured at the width of the device, not at that of the desktop layout', () => {
    applyVexoraLayout('desktop')
    deviceWith()
    vi.mocked(window.matchMedia).mockImplementation(
      (query) => ({ matches: query === wide && viewport().includes('1280') }) as MediaQueryList,
    )
    applyVexoraLayout('auto')
    expect(viewport()).toContain('width=device-width')
  })

  test('reaches the Android app only when its mode has to change', async () => {
    vi.resetModules()
    const { applyVexoraLayout } = await import('#settings/appearance')
    const setDesktopMode = vi.fn()
    window.VexoraMode = { isDesktopMode: () => false, setDesktopMode }
    applyVexoraLayout('mobile')
    expect(setDesktopMode).not.toHaveBeenCalled()
    applyVexoraLayout('desktop')
    applyVexoraLayout('desktop')
    expect(setDesktopMode.mock.calls).toEqual([[true]])
    delete window.VexoraMode
  })
})
