import { safely } from '#rules/text'

/** What the page has stored since the last look, but for what stands in places of our own: its next page finds it, and may send it. */
export function openStored(ownPlaces: readonly string[]): () => string[] {
  const storedNow = () =>
    safely(() => [localStorage, sessionStorage].flatMap((all) => Object.entries<string>(all)), []).filter(
      ([name]) => !ownPlaces.includes(name),
    )
  let stored = new Map<string, string>()
  return () => {
    const now = storedNow()
    const news = now.flatMap(([name, text]) => (stored.get(name) === text ? [] : text))
    stored = new Map(now)
    return news
  }
}
