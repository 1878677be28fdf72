/** Runs in the page: the smallest thing that shows just these words. Many pages listen to what is no control. */
export function findWords(words: string): HTMLElement | null {
  const plain = (text: string) => text.replace(/\s+/g, ' ').trim().toLowerCase()
  const wanted = plain(words)
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  let near: HTMLElement | null = null
  while (wanted && texts.nextNode()) {
    // The blank between two fields is no part of the words that the list below them shows.
    if (!(texts.currentNode as Text).data.trim()) continue
    // It may be spread over several marks: "<b>28</b> May".
    for (let box = texts.currentNode.parentElement; box; box = box.parentElement) {
      // biome-ignore lint/performance/useDomNodeTextContent: only what is seen can be meant.
      const shown = plain(box.innerText ?? '')
      if (!shown || shown.length > wanted.length + 20) break
      if (!box.checkVisibility({ opacityProperty: true, visibilityProperty: true })) break
      if (shown === wanted) return box
      // A short form shows as little as the button in it that has these words and a price.
      if (shown.includes(wanted) && (!near || (near !== box && near.contains(box)))) near = box
    }
  }
  return near
}
