/*
 * Tests the gallery through its state and through what it draws: scopes, paging, picking, deleting
 * and restoring, saving, the viewer and the running clocks. Each test starts from a fresh state
 * with the sample runs in the scope "assets", and many then put runs of their own in the list. The
 * helpers draw the whole screen anew, so a change in the state shows only after another draw.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { removeChat } from '#chats/lists/delete-chat'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import * as notices from '#kit/notices'
import { latestUndo } from '#kit/undo'
import { genRenderRunClocks136 } from '#studio/clocks'
import { paintGrid } from '#studio/gallery/grid'
import { back, draw, presses } from '#studio/gallery/screen'
import {
  deletedWords,
  genGalleryDelete137,
  genGalleryDismissUndo137,
  genGalleryDownloadPicked137,
  genGalleryPick137,
  genGalleryPickedItems137,
  genGalleryRestoreDeleted137,
} from '#studio/gallery/selection'
import { genShortPrompt137, genTimeAgo137 } from '#studio/gallery/texts'
import {
  genGalleryClear137,
  genGalleryLoadMore137,
  genGallerySlots137,
  genGallerySurface137,
  genGallerySwitch137,
  genGalleryVisible137,
  view,
} from '#studio/gallery/view'
import { genGalleryOpenViewer137, genGalleryViewerStep137 } from '#studio/gallery/viewer'
import { dropFilesOf } from '#studio/made-files'
import { sampleRun, sampleRuns } from '#studio/sample-runs.fixture'
import * as saving from '#studio/save-file'
import { genSurface133 } from '#studio/what-is-chosen'
import { freshState } from '../../../tests/support/fresh-state'

/**
 * The grid is painted after the frame from draw() is in the document. Each call replaces the whole
 * body, so elements found before it are no longer on the page.
 */
const screen = () => {
  document.body.innerHTML = '<div id="place"></div>'
  const place = document.querySelector('#place')!
  paint(place, draw())
  paintGrid()
  return place
}
/**
 * Draws again on each call, so that a count taken after a press or after loading more is up to
 * date.
 */
const tiles = () => screen().querySelectorAll('.gallery-tile')

// The view is an object of its own module, so its scope and its last deletion are set here as well
// as the state.
beforeEach(() => {
  freshState()
  state.genRuns136.list = sampleRuns()
  genGallerySwitch137('assets')
  view.deleted = null
})

test('the gallery and the studio speak of the same: pictures or videos', () => {
  state.genRuns136.list = []
  genGallerySwitch137('video')
  expect(genSurface133()).toBe('video')
  genGallerySurface137('image')
  expect(view.scope).toBe('image')
  // The studio is moved to video behind the gallery's back; the starter has to bring it back to
  // image and put its words into the image prompt.
  state.genActive139.surface = 'video'
  presses.starter!('A fox', document.body)
  expect([genSurface133(), state.genPrompt139.imagePrompt]).toEqual(['image', 'A fox'])
  // Favorites hold both kinds, so choosing a surface there must leave the scope alone.
  genGallerySwitch137('favorites')
  genGallerySurface137('video')
  expect(view.scope).toBe('favorites')
})

test('each scope shows its own, the newest first, with what is still being made in front of its press', () => {
  // Gives the statuses of the slots in the order in which they are shown.
  const ids = (scope: string) => {
    genGallerySwitch137(scope)
    return genGallerySlots137().map(({ status }) => status)
  }
  expect(ids('image').slice(0, 3)).toEqual(['running', 'completed', 'failed'])
  expect(ids('video')).toEqual(['completed'])
  expect(ids('favorites')).toEqual(['completed'])
  state.genRuns136.list = []
  expect(screen().textContent).toContain('Nothing kept yet')
  genGallerySwitch137('image')
  expect(screen().querySelectorAll('[data-press=starter]')).toHaveLength(3)
})

test('a long gallery grows as one goes on', () => {
  state.genRuns136.list = Array.from({ length: 95 }, (_, number) => sampleRun(number, [{}]))
  const counts = [tiles().length]
  // The loop ends when loading more reports that nothing was added. With 95 runs of one row each,
  // the steps are 40, 80 and 95.
  while (genGalleryLoadMore137()) counts.push(tiles().length)
  expect(counts).toEqual([40, 80, 95])
  expect(screen().querySelector('.gallery-more')).toBeNull()
})

test('of failures in a row, the first one stands for all until they are wanted', () => {
  // A canceled row counts as a failure too. Closed, the tiles are 1 + 1 + 1 = 3 with two hidden;
  // opened, they are 1 + 3 + 1 = 5.
  const failed = [{ status: 'failed' }, { status: 'failed' }, { status: 'canceled' }] as const
  state.genRuns136.list = [sampleRun(3, [{}]), sampleRun(2, [...failed]), sampleRun(1, [{}])]
  expect(tiles()).toHaveLength(3)
  expect(document.querySelector('[data-press=failures]')!.textContent).toBe('+2 more')
  presses.failures!('', document.body)
  expect(tiles()).toHaveLength(5)
})

test('a range adds what is finished, and a press on a picture picks it from then on', () => {
  const items = genGallerySlots137()
  genGalleryPick137(items[1]!.id, 1, false)
  // The last argument asks for a range: from slot 1 to slot 3, which makes three picked items.
  genGalleryPick137(items[3]!.id, 3, true)
  expect(genGalleryPickedItems137()).toHaveLength(3)
  const button = document.createElement('button')
  // While something is picked, a press on a tile toggles it and doesn't open the viewer, so three
  // become two.
  presses.open!(items[3]!.id, button)
  expect(genGalleryPickedItems137()).toHaveLength(2)
  expect(document.querySelector('#genViewer137')).toBeNull()
  // Back on a phone ends that first, and then leaves the gallery.
  expect([back(), back()]).toEqual([true, false])
})

test('what was deleted comes back to its place, and says what it was', () => {
  const [first] = genGalleryVisible137().filter(({ index, runId }) => index === 1 && runId.endsWith('-3'))
  // A deep copy, so that nothing done to the runs in the list can change what they are compared
  // with.
  const before = structuredClone(state.genRuns136.list)
  const alone = genGalleryVisible137().find(({ runId }) => runId.endsWith('-1'))!
  genGalleryDelete137([first!, alone])
  // Only one run leaves the list: the second item was all that its run had, while the run of the
  // first keeps its other rows.
  expect(state.genRuns136.list).toHaveLength(before.length - 1)
  expect(deletedWords(view.deleted!)).toBe('2 runs')
  genGalleryRestoreDeleted137()
  expect(state.genRuns136.list).toEqual(before)
  genGalleryDelete137([alone])
  expect(screen().textContent).toContain('Deleted “A red kite over the sea, number 1”')
  // "Undo that" in a chat, an hour later.
  genGalleryDismissUndo137()
  // Dismissing the notice doesn't use up the undo: the latest one can still bring the run back.
  latestUndo()!.goBack()
  expect(state.genRuns136.list).toEqual(before)
  // The Library deletes one by one, and takes all of it back.
  const ways = genGalleryVisible137().map(({ id }) =>
    genGalleryDelete137(genGalleryVisible137().filter((item) => item.id === id)),
  )
  expect(genGalleryVisible137()).toEqual([])
  // The last deletion is taken back first, so that each one finds the list as it left it.
  for (const goBack of ways.reverse()) goBack?.()
  expect(state.genRuns136.list.map(({ rows }) => rows)).toEqual(before.map(({ rows }) => rows))
})

test('many files are saved one after another, and what failed is told once', async () => {
  // The first file is saved and the later ones fail, which makes two failures out of three in a
  // single notice.
  const save = vi.spyOn(saving, 'genSaveFile137').mockResolvedValueOnce(true).mockResolvedValue(false)
  const notify = vi.spyOn(notices, 'notify20').mockReturnValue(null)
  const done = genGalleryVisible137().filter(({ url }) => url)
  for (const { id } of done.slice(0, 3)) genGalleryPick137(id, 0, false)
  await genGalleryDownloadPicked137()
  expect(save).toHaveBeenCalledTimes(3)
  expect(notify).toHaveBeenCalledExactlyOnceWith('fail', expect.stringMatching(/^2 of 3 files could not be saved/))
  genGalleryClear137()
})

test('the viewer steps to the ends of its scope and stays there', () => {
  const [first, second] = genGalleryVisible137()
  genGalleryOpenViewer137(first!.id)
  // Looked up anew each time, so that the checks hold even if a step replaces the dialog.
  const dialog = () => document.querySelector('#genViewer137')!
  const isOff = (act: string) => dialog().querySelector<HTMLButtonElement>(`[data-do=${act}]`)!.disabled
  expect([isOff('previous'), isOff('next')]).toEqual([true, false])
  // A step back from the first item has to stay there. If it went round to the end, the next step
  // forward would not show the second item.
  genGalleryViewerStep137(-1)
  genGalleryViewerStep137(1)
  expect(dialog().querySelector('.gallery-words')!.textContent).toBe(second!.prompt)
  expect(isOff('previous')).toBe(false)
})

// Both sides of the limits at 60 and 86,400 seconds, and the last second before an hour. Parts are
// rounded down: 3599 seconds are 59 minutes. A time in the future counts as now.
test.each([
  [59, 'just now'],
  [60, '1 min ago'],
  [3599, '59 min ago'],
  [86_399, '23 hr ago'],
  [86_400, '1 d ago'],
  [-5, 'just now'],
])('%s seconds ago is “%s”', (seconds, words) => {
  expect(genTimeAgo137(1_766_000_000_000 - seconds * 1000, 1_766_000_000_000)).toBe(words)
})

test('a picture that is deleted in the gallery stays in its chat, and its file goes with the last of both', async () => {
  // A new Response for each call, since the body of one can be read only once.
  const sent = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('{}'))
  const dropped = () => sent.mock.calls.flatMap(([, request]) => JSON.parse(String(request?.body)).names as string[])
  const [shown, alone] = ['https://here.example/gen-media/a1.png', 'https://here.example/gen-media/b2.png']
  const chat = newChat('Kites', {
    messages: [{ role: 'assistant', content: 'A kite', ts: 1, imageUrl: shown }],
  })
  state.chats = { [chat.id]: chat }
  state.genRuns136.list = [sampleRun(1, [{ url: shown }, { url: alone }])]
  state.genRuns136.list[0]!.chatId = chat.id
  genGalleryDelete137(genGalleryVisible137())
  // The other picture still stands in a message of the chat, so only b2.png may be dropped at this
  // point.
  await vi.waitFor(() => expect(dropped()).toEqual(['b2.png']))
  // Set before the chat is removed, so that the removal can reach dropFilesOf through late.
  late.dropFilesOf = async (one) => dropFilesOf(one)
  removeChat(chat.id)
  await vi.waitFor(() => expect(dropped()).toEqual(['b2.png', 'a1.png']))
  sent.mockRestore()
})

test('a long prompt is shortened', () => {
  // The limit is 48 signs, the ellipsis included: 49 become 47 and the ellipsis.
  expect(genShortPrompt137('a'.repeat(48))).toHaveLength(48)
  expect(genShortPrompt137('a'.repeat(49))).toBe(`${'a'.repeat(47)}…`)
})

test('the clock of what is being made runs in whichever scope it comes into view', () => {
  // No clock is left of the tests before.
  document.body.innerHTML = ''
  // With no clock on the page this clears the interval and forgets it. It has to happen before the
  // fake timers start, because a real interval left over would be kept and would not move with the
  // faked time.
  genRenderRunClocks136()
  vi.useFakeTimers()
  // Created at the faked time, so that five seconds further on the clock reads exactly 0:05.
  state.genRuns136.list = [sampleRun(1, [{ status: 'running' }], { model: 'seedance-2', createdAt: Date.now() })]
  genGallerySwitch137('image')
  screen()
  genGallerySwitch137('video')
  const clock = screen().querySelector('.gen-run-clock136')!
  vi.advanceTimersByTime(5000)
  expect(clock.textContent).toBe('0:05')
  vi.useRealTimers()
})
