/*
 * Drives the studio through its handler tables instead of real clicks: a press or input changes
 * `state` and `composer`, then `draw()` is painted anew and the page is read. Both objects are
 * shared by the whole module, so they are reset before each test. Makers, uploads and the submit
 * are replaced by spies where a test needs a given answer, which leaves the rules of the screen
 * itself under test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { genLibraryRefresh135, genMediaFor135 } from '#studio/attached-media'
import * as makers from '#studio/makers'
import { genAssetsApplyLabel135 } from '#studio/media-picker'
import * as run from '#studio/order'
import { changes, draw, genSetSetting134, inputs, opened, presses } from '#studio/studio-screen'
import { composer } from '#studio/studio-state'
import * as uploads from '#studio/uploads'
import { genBatch133, genPickedModel133, genSettingsFor134 } from '#studio/what-is-chosen'
import { freshState } from '../../tests/support/fresh-state'

/**
 * A detached element stands in for the control. Where a handler is given the painted element
 * instead, the test looks it up on the screen first.
 */
const field = document.createElement('div')
const press = (name: string, id = '') => presses[name]!(id, field)
/**
 * Each call replaces the whole body, so an element from an earlier call is no longer in the
 * document. Look it up again after a change, as `button()` does.
 */
function screen(): Element {
  document.body.innerHTML = '<div id="place"></div>'
  const place = document.querySelector('#place')!
  paint(place, draw())
  return place
}
const button = () => screen().querySelector<HTMLButtonElement>('#genGenerate133')!

beforeEach(() => {
  freshState()
  // The fields are overwritten in place, because the studio's modules hold this same object.
  Object.assign(composer, { panel: null, banner: null })
  // Set again for each test, since one of them lets `makerOf` answer null and others change
  // `isOwn`.
  vi.spyOn(makers, 'makerOf').mockReturnValue({ by: 'home', model: '', isOwn: false })
})

test('each surface keeps its own words, and the button says why it waits', () => {
  expect([button().disabled, button().title]).toEqual([true, 'Write a prompt first'])
  expect(screen().querySelectorAll('[data-press=starter]')).toHaveLength(3)
  // The leading blanks show that a draft is kept as it was typed, also after a change of surface
  // and back.
  inputs.prompt!('  a red kite', field)
  press('surface', 'video')
  inputs.prompt!('a paper boat', field)
  press('surface', 'image')
  expect(screen().querySelector('textarea')!.value).toBe('  a red kite')
  expect(button().disabled).toBe(false)
  // The prompt is still there, so only the lack of a maker can disable the button now.
  vi.mocked(makers.makerOf).mockReturnValue(null)
  expect(button().disabled).toBe(true)
  expect(screen().textContent).toContain('Nothing here makes pictures with')
})

test.each([
  ['Add key', 'false', { missing: 'Nothing makes pictures here yet.' }],
  ['Key refused', 'false', { address: 'a.example', hasKey: true, refusesKey: true, missing: 'It refuses its key.' }],
  ['Not ready', 'false', { address: 'localhost:1', missing: 'It doesn’t answer.' }],
  ['Ready', 'true', { address: 'localhost:1' }],
  ['Your key', 'true', { address: 'a.example', hasKey: true, since: Date.UTC(2026, 2, 4, 12) }],
])('the lamp says “%s” before anything is ordered', (label, isReady, server) => {
  // Each case names just what differs from a server without address, key or complaint.
  vi.spyOn(makers, 'serverFor').mockReturnValue({ missing: '', address: '', hasKey: false, ...server })
  const shown = screen()
  const lamp = shown.querySelector<HTMLElement>('#genKeyLamp138')!
  expect([lamp.textContent, lamp.dataset.ready, lamp.dataset.busy]).toEqual([label, isReady, 'false'])
  const line = shown.querySelector('#genKeyLineText189')?.textContent
  // Months count from zero, so 2 is March. Noon UTC is still the 4th in time zones from UTC−12 up
  // to just below UTC+12.
  if (label === 'Your key') expect(line).toBe('Flux · a.example · saved 4 Mar 2026')
})

test('what a model can be set to is chosen by its own values, and the number of results by steps', () => {
  press('pickModel', 'flux')
  press('setting', 'aspectRatio')
  // `choose` carries a value but no field, so the setting has to be opened before it.
  press('choose', '16:9')
  expect(genSettingsFor134('flux').aspectRatio).toBe('16:9')
  // The id is a step and not a count: two steps of 1 lead from 1 to 3.
  press('batch', '1')
  press('batch', '1')
  expect(genBatch133()).toBe(3)
  inputs.prompt!('a kite', field)
  expect(button().textContent).toContain('Generate 3 results')
  genSetSetting134('flux', 'aspectRatio', '1:99')
  expect(composer.banner).toEqual({ kind: 'error', text: 'Invalid aspectRatio' })
  // One that the catalogue no longer allows stands in nobody's way.
  state.genSettings134.byModel.flux = { aspectRatio: 'gone', resolution: '1k' }
  // If the stale `aspectRatio` still made the parse throw, `genSettingsFor134` would give an empty
  // object and 2k would be missing.
  genSetSetting134('flux', 'resolution', '2k')
  expect(genSettingsFor134('flux')).toMatchObject({ resolution: '2k' })
})

test('a slider tells its value while it moves', () => {
  press('surface', 'video')
  press('pickModel', 'kling-2.6')
  press('setting', 'duration')
  const slider = screen().querySelector<HTMLElement>('input[name=range]')!
  inputs.range!('8', slider)
  expect(screen().querySelector('.studio-panel p')!.textContent).toBe('Duration: 8s')
})

test('a double click orders once, and the next model brings as many results as the last press', () => {
  const submit = vi.spyOn(run, 'genSubmit133').mockResolvedValue(null)
  inputs.prompt!('a kite', field)
  // Both presses happen before the first submit can settle, so the second must be held back at
  // once and not after an answer.
  press('generate')
  press('generate')
  expect(submit).toHaveBeenCalledTimes(1)
  // The remembered batch is only the usual count, which a model's own setting overrides: 3 holds
  // until `numImages` is set to 1.
  state.genActive139.batch = 3
  expect(genBatch133()).toBe(3)
  genSetSetting134('flux', 'numImages', '1')
  expect(genBatch133()).toBe(1)
})

test('a video model that works from pictures says so before the press', () => {
  press('surface', 'video')
  press('pickModel', 'grok-imagine-video-1.5')
  inputs.prompt!('a kite', field)
  expect([button().disabled, button().title]).toEqual([true, expect.stringMatching(/^Add at least one reference/)])
  // An entry in the state is enough here. No file needs to stand behind `recordId`, as nothing is
  // sent.
  state.genMedia135.video = [{ id: 'm', role: 'reference', recordId: 'r', name: 'a.png', kind: 'image' }]
  expect(button().disabled).toBe(false)
})

test.each([
  [false, ['Aspect ratio', 'Duration', 'Sound', 'CFG', 'Multi-shot']],
  [true, ['Aspect ratio', 'Duration']],
])('a server at home (%s) is offered the settings that it takes', (isOwn, names) => {
  vi.mocked(makers.makerOf).mockReturnValue({ by: 'home', model: '', isOwn })
  press('surface', 'video')
  press('pickModel', 'kling-3-std')
  const pills = [...screen().querySelectorAll('[data-press="setting"]')]
  // A label reads as name, colon, value, so the part before the colon is the name. The order of
  // the pills counts too.
  expect(pills.map((pill) => pill.getAttribute('aria-label')!.split(':')[0])).toEqual(names)
})

test('a model is found by what it is called', () => {
  press('models')
  // Blanks around the query and its capitals must not matter. The total is matched as any number,
  // so the catalogue may grow.
  inputs.modelQuery!(' FLUX ', field)
  expect(screen().querySelectorAll('.model-list button')).toHaveLength(1)
  expect(screen().textContent).toMatch(/1 of \d+ models/)
  inputs.modelQuery!('of clay', field)
  presses.clearModelQuery!('', screen().querySelector('[data-press="clearModelQuery"]')!)
  expect(screen().querySelectorAll('.model-list button').length).toBeGreaterThan(1)
  press('pickModel', 'nanobanana')
  expect([genPickedModel133(), composer.panel]).toEqual(['nanobanana', null])
})

test('files are chosen for a role, and only what has changed is told', async () => {
  const record = (id: string) => ({ id, url: '', kind: 'image' as const, name: id, createdAt: 1, path: id, size: 1 })
  vi.spyOn(uploads, 'loadUploads135').mockResolvedValue([record('a'), record('b'), record('c')])
  press('pickModel', 'flux')
  press('assets')
  // The shelf has to be loaded before `stage` can find its records.
  await genLibraryRefresh135()
  press('stage', 'a')
  press('stage', 'b')
  expect(genAssetsApplyLabel135()).toBe('Add 2 References')
  press('applyAssets')
  const [first] = genMediaFor135('image', 'reference')
  press('assets')
  // The shelf opens with a and b staged, so this press takes b out and leaves one removal. Staging
  // c as well makes it one out and one in, which is a replacement.
  press('stage', 'b')
  expect(genAssetsApplyLabel135()).toBe('Remove 1 reference')
  press('stage', 'c')
  expect(genAssetsApplyLabel135()).toBe('Replace References')
  press('applyAssets')
  expect(genMediaFor135('image', 'reference').map(({ recordId }) => recordId)).toEqual(['a', 'c'])
  // What stayed chosen keeps its entry, including the entry's own `id`, though the rest of the
  // role was changed.
  expect(genMediaFor135('image', 'reference')[0]).toEqual(first)
})

test('a start frame from the shelf leads on to the last frame, and one that is uploaded closes the shelf', async () => {
  const record = (id: string) => ({ id, url: '', kind: 'image' as const, name: id, createdAt: 1, path: id, size: 1 })
  vi.spyOn(uploads, 'loadUploads135').mockResolvedValue([record('a'), record('b')])
  vi.spyOn(uploads, 'uploadMedia135').mockResolvedValue({ ok: true, record: record('b') })
  const start = () => genMediaFor135('video', 'start').map(({ recordId }) => recordId)
  press('surface', 'video')
  press('pickModel', 'kling-3-std')
  press('assets', 'start')
  await genLibraryRefresh135()
  // A start frame is taken at once, without `applyAssets`, and the panel moves on to the end role.
  press('stage', 'a')
  expect([start(), composer.panel]).toMatchObject([['a'], { role: 'end' }])
  press('role', 'start')
  const files = [new File(['b'], 'b.png', { type: 'image/png' })]
  // The handler gets a plain object with `files` and `value` in place of a file input. It is
  // awaited because the upload answers later. The new frame replaces a, since the role ends with b
  // alone.
  await changes.assetFiles!('', { files, value: '' } as unknown as HTMLElement)
  expect([start(), composer.panel]).toEqual([['b'], null])
})

test('a role that is full takes no further file, and its shelves are reached by the arrow keys', async () => {
  const record = (place: number) => {
    const id = `r${place}`
    return { id, url: '', kind: 'image' as const, name: id, createdAt: 1, path: id, size: 1 }
  }
  vi.spyOn(uploads, 'loadUploads135').mockResolvedValue(Array.from({ length: 8 }, (_, place) => record(place)))
  press('pickModel', 'flux')
  // An unknown model leaves the earlier pick in place and is told in the banner.
  press('pickModel', 'none')
  expect([genPickedModel133(), composer.banner?.text]).toEqual(['flux', 'Unknown model: none'])
  press('assets')
  await genLibraryRefresh135()
  const upload = () => screen().querySelector<HTMLInputElement>('[name=assetFiles]')!
  expect([upload().disabled, upload().title]).toEqual([false, 'Upload an image file'])
  // Nothing is applied here, so files that are merely staged already count towards a full role.
  for (let place = 0; place < 8; place += 1) press('stage', `r${place}`)
  expect([upload().disabled, upload().title]).toEqual([true, 'Reference is full'])
  // Kept in one variable, because another `screen()` would throw away the tabs and the listener
  // that is added to one of them.
  const body = screen() as HTMLElement
  vi.spyOn(makers, 'lookForMakers').mockResolvedValue(undefined)
  opened(body)
  const pressed = vi.fn()
  const [here, there] = body.querySelectorAll<HTMLElement>('[role=tab]')
  there!.addEventListener('click', pressed)
  // The event must bubble, so that a listener further up than the tab can hear it. The arrow is
  // expected both to focus the next tab and to click it.
  here!.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }))
  expect([pressed.mock.calls.length, document.activeElement]).toEqual([1, there])
})
