import { keepLatest } from '#rules/keep-latest'
import { asHidden } from '#rules/pages/what-changed'
import { oneLine, textOf } from '#rules/text'

const most = 100
const read = new Map<string, string>()

/** What stands in the pictures of a page. Each is read once, on this device, and since that may err it can only warn. */
export async function wordsInBanners(images: readonly unknown[] = [], signal?: AbortSignal): Promise<string[]> {
  const pictures = images.map((one) => textOf(one)).filter((one) => one.startsWith('data:image/'))
  const news = pictures.filter((one) => !read.has(one))
  if (news.length > 0) {
    const { textInPictures } = await import('#photos/text-in-pictures')
    const texts = await textInPictures(news, { signal })
    for (const [at, one] of news.entries()) read.set(one, texts[at]!)
    keepLatest(read, most)
  }
  return pictures.flatMap((one) => (read.get(one) ?? '').split('\n').map(oneLine).filter(Boolean).map(asHidden))
}
