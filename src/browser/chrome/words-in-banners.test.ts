/*
 * Checks, with a played text reader, when a banner is read again and that its text is normalised,
 * so that the micro sign comes out as the Greek letter.
 */
import { createWorker } from 'tesseract.js'
import { expect, test, vi } from 'vitest'
import { wordsInBanners } from '#browser/chrome/words-in-banners'

vi.mock('tesseract.js', () => ({ createWorker: vi.fn() }))
vi.stubGlobal('__RECOGNITION__', '')

test('a banner is read in the letters of its page, and anew once these are known', async () => {
  // As it writes the letter “μ”.
  const recognize = async () => ({ data: { text: 'Ένα πάτηµα κλείνει την ώρα', confidence: 82 } })
  const reader = { recognize, setParameters: async () => {}, terminate: async () => {} }
  vi.mocked(createWorker).mockResolvedValue(reader as never)
  const banner = 'data:image/png;base64,AA'
  // Letters are part of the key: the Greek text causes a second reading, while the third call
  // finds that one kept.
  for (const text of ['Tennis', 'Το γραφείο είναι ανοιχτό', 'Το γραφείο κλείνει'])
    expect(await wordsInBanners([banner], text)).toEqual([expect.stringContaining('Ένα πάτημα κλείνει')])
  expect(vi.mocked(createWorker).mock.calls.map(([languages]) => languages)).toEqual([['eng'], ['eng', 'ell']])
})
