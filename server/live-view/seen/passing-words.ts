/**
 * Runs in each page before its own scripts, and tells what has gone from it: the banner that has made room for the next one, a notice that was there for two
 * seconds. Whoever looks from outside again and again misses that on a busy computer.
 */
export function tellPassing(name: string): void {
  const page = globalThis as { vexoraIsShut?: boolean }
  const tell: (text: string, url: string, isPassing: true) => Promise<void> = Reflect.get(globalThis, name)
  // As long as its own scripts can't have changed it.
  const { setTimeout: after } = globalThis
  const most = { lines: 3000, alike: 60, letters: 20_000, nodes: 3000, turned: 200, words: 40, steps: 150 }
  const isSentence = /\p{L}\P{L}+\p{L}+\P{L}+\p{L}|\p{Lo}{3}|\p{Extended_Pictographic}.*\p{Extended_Pictographic}/u
  const isWord = /\p{L}|\p{Extended_Pictographic}/u
  const known = new Set<string>()
  const alike = new Map<string, number>()
  /** Each with the place where it has stood. */
  let gone: [place: Element | null, text: string][] = []
  const turned = new Set<Element>()
  /** By their state alone some parts come and go. */
  const wasShown = new WeakSet<Element>()
  let isWaiting = false
  let left = most.nodes

  const ownLine =
    /^(?:address|article|aside|blockquote|br|button|dd|div|dl|dt|figure|footer|form|h\d|header|hr|li|main|nav|ol|p|section|table|td|th|tr|ul)$/
  const wordsIn = (node: Node): string => {
    left -= 1
    if (node.nodeType === Node.TEXT_NODE) return (node as Text).data
    if (left < 0 || node.nodeType !== Node.ELEMENT_NODE) return ''
    const { localName } = node as Element
    if (/^(?:script|style|noscript|template)$/.test(localName)) return ''
    const words = Array.from(node.childNodes, wordsIn).join('')
    return ownLine.test(localName) ? `\n${words}\n` : words
  }
  /** In steps of its own, which wait for each other on a busy computer: how long no further word has come, and how long it has spoken. */
  let [silent, spoken] = [0, 0]
  const leastSilence = 7
  const step = () => {
    silent += 1
    spoken += 1
    if (isSpeaking()) after(step, 100)
    else spoken = 0
  }
  const isSpeaking = () => spoken > 0 && spoken < most.steps && silent < leastSilence
  Reflect.defineProperty(globalThis, 'vexoraIsSpeaking', { get: isSpeaking })
  const hearWord = () => {
    silent = 0
    if (spoken > 0) return
    spoken = 1
    after(step, 100)
  }
  const formOf = (one: string) => one.replace(/\p{Nd}+/gu, '0')
  /** One word after the other in the same place is a sentence. */
  const saidAt = new WeakMap<Element, string[]>()
  const withThoseBefore = (place: Element | null, text: string) => {
    const word = text.trim()
    if (!place || !/\p{L}/u.test(word) || isSentence.test(word)) return text
    const before = saidAt.get(place) ?? []
    const last = before.at(-1) ?? ''
    // Some write it letter by letter, and take it back so. A clock says nothing new.
    const isAlike = before.some((one) => formOf(one) === formOf(word))
    if (last.startsWith(word) || (isAlike && formOf(word) !== word)) return text
    // Whoever comes in the middle of it reads on until it has come round.
    const isAnew = (before[0] === word && before.lastIndexOf(word) > 0) || before.length > most.words
    const words = isAnew ? [word] : [...(last && word.startsWith(last) ? before.slice(0, -1) : before), word]
    saidAt.set(place, words)
    if (!isAlike) hearWord()
    return words.join(' ')
  }
  const isNew = (line: string) => {
    const form = formOf(line)
    const count = alike.get(form) ?? 0
    if (!isWord.test(line) || known.has(line) || count === most.alike || known.size > most.lines) return false
    alike.set(form, count + 1)
    known.add(line)
    return true
  }
  const isShown = (one: Element) => one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  const tellNow = () => {
    isWaiting = false
    left = most.nodes
    const texts = gone.flatMap(([place, text]) =>
      !place?.isConnected || isShown(place) ? withThoseBefore(place, text) : [],
    )
    for (const one of turned) {
      if (isShown(one)) wasShown.add(one)
      else if (one.isConnected && wasShown.delete(one)) texts.push(withThoseBefore(one.parentElement, wordsIn(one)))
    }
    gone = []
    turned.clear()
    const lines = texts.flatMap((text) => text.split('\n')).map((line) => line.replace(/\s+/g, ' ').trim())
    const news = page.vexoraIsShut ? lines.filter(isNew).join('\n') : ''
    if (news) void tell(news.slice(0, most.letters), location.href, true).catch(() => undefined)
  }
  const watching = new MutationObserver((changes) => {
    for (const { type, target, oldValue, removedNodes } of changes) {
      const place = (target as ShadowRoot).host ?? target
      // What goes at once has stood there side by side.
      if (type === 'childList') {
        if (removedNodes.length > 0) gone.push([place, Array.from(removedNodes, wordsIn).join('')])
      } else if (type === 'characterData') gone.push([target.parentElement, oldValue ?? ''])
      else if (turned.size < most.turned) turned.add(target as Element)
    }
    if (isWaiting || gone.length + turned.size === 0) return
    isWaiting = true
    after(tellNow, 100)
  })
  const all = { childList: true, characterData: true, characterDataOldValue: true, attributes: true, subtree: true }
  watching.observe(document, all)
  const { attachShadow } = Element.prototype
  Element.prototype.attachShadow = function (how) {
    const root = attachShadow.call(this, how)
    watching.observe(root, all)
    return root
  }
  addEventListener('pagehide', tellNow)
}
