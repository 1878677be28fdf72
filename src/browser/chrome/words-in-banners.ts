import { keepLatest } from '#rules/keep-latest'
import { asHidden } from '#rules/pages/what-changed'
import { lettersOn } from '#rules/pages/which-letters'
import { linesIn, textOf } from '#rules/text'

const most = 100
const read = new Map<string, string>()

/** What stands in the pictures of a page that says `text`. Each is read once, on this device, and since that may err it can only warn. */
export async function wordsInBanners(
  images: readonly unknown[] = [],
  text = '',
  signal?: AbortSignal,
): Promise<string[]> {
  const letters = lettersOn([text])
  // Its page may have said only then in which letters it is written.
  const keyOf = (picture: string) => `${letters} ${picture}`
  const pictures = images.map((one) => textOf(one)).filter((one) => one.startsWith('data:image/'))
  const news = pictures.filter((one) => !read.has(keyOf(one)))
  if (news.length > 0) {
    const { textInPictures } = await import('#photos/text-in-pictures')
    const texts = await textInPictures(news, { signal, letters })
    for (const [at, one] of news.entries()) read.set(keyOf(one), texts[at]!.normalize('NFKC'))
    keepLatest(read, most)
  }
  return pictures.flatMap((one) => linesIn(read.get(keyOf(one)) ?? '').map(asHidden))
}
