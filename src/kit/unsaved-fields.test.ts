/*
 * Plays two pages that follow one another: in the first something is typed into a screen, then the
 * event pagehide ends it, and the next must find the text again. Only localStorage is meant to
 * carry over between them.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const screen = (stored = '') => `<section class="screen" id="custom"><div class="screen-body">
  <form data-key="work"><textarea id="rules">${stored}</textarea><input name="members"><input type="search" name="find"></form>
  <form data-key="key"><input name="key" type="password"><input name="url" spellcheck="false"></form>
</div></section>`

/** Each page begins with what the last one has left. */
async function openPage(content: string): Promise<HTMLTextAreaElement> {
  // Without this the import would give back the module of the last page, whose leftovers are
  // already read, and the storage wouldn't be asked again.
  vi.resetModules()
  const { putUnsavedBack } = await import('#kit/unsaved-fields')
  document.body.innerHTML = content
  putUnsavedBack(document.querySelector('.screen-body')!)
  return document.querySelector('textarea')!
}

const values = () => Array.from(document.querySelectorAll<HTMLInputElement>('textarea, input'), ({ value }) => value)

beforeEach(() => localStorage.clear())

test('what was being written in Settings stands there after a reload, but for keys, addresses and searches', async () => {
  await openPage(screen())
  for (const field of document.querySelectorAll<HTMLInputElement>('textarea, input')) field.value = 'typed'
  window.dispatchEvent(new Event('pagehide'))
  expect(localStorage.getItem('vexora_unsaved_fields')).not.toContain('url')
  const saved = vi.fn()
  // Set before the page opens, since the event comes while the fields are being filled. It
  // bubbles, so the document hears it.
  document.addEventListener('change', saved, { once: true })
  await openPage(screen())
  expect(values()).toEqual(['typed', 'typed', '', '', ''])
  // Some fields save what was typed as they are left.
  expect(saved).toHaveBeenCalled()
})

test('what has been saved since then is newer, and what was saved is no more to be saved', async () => {
  const rules = await openPage(screen('Be brief'))
  rules.value = 'Be very brief'
  window.dispatchEvent(new Event('pagehide'))
  expect((await openPage(screen('Be kind'))).value).toBe('Be kind')
  window.dispatchEvent(new Event('pagehide'))
  // The field stands as it was drawn, so the entry is removed.
  expect(localStorage.getItem('vexora_unsaved_fields')).toBeNull()
})
