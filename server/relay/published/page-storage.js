// A page without an origin of its own may keep nothing, and even asking for `localStorage` fails. Most small apps would
// stop there, so this stands in for it until the page is left.
;(() => {
  try {
    localStorage.length
    return
  } catch {
    // As expected.
  }

  const newStore = ({ texts, tell }) => {
    const methods = {
      getItem: (key) => texts.get(String(key)) ?? null,
      setItem: (key, text) => tell(texts.set(String(key), String(text))),
      removeItem: (key) => tell(texts.delete(String(key))),
      clear: () => tell(texts.clear()),
      key: (index) => [...texts.keys()][index] ?? null,
    }
    const own = (key) => (key === 'length' ? texts.size : Object.hasOwn(methods, key) ? methods[key] : undefined)
    return new Proxy(
      {},
      {
        get: (_, key) => own(key) ?? texts.get(key),
        set: (_, key, text) => methods.setItem(key, text) === undefined,
        has: (_, key) => own(key) !== undefined || texts.has(key),
        deleteProperty: (_, key) => methods.removeItem(key) === undefined,
        ownKeys: () => [...texts.keys()],
        getOwnPropertyDescriptor: (_, key) =>
          texts.has(key) ? { value: texts.get(key), writable: true, enumerable: true, configurable: true } : undefined,
      },
    )
  }

  const untilLeft = () => ({ texts: new Map(), tell() {} })
  const stores = { localStorage: window.keptAround ?? untilLeft(), sessionStorage: untilLeft() }
  delete window.keptAround
  for (const [name, kept] of Object.entries(stores)) {
    const store = newStore(kept)
    Object.defineProperty(window, name, { configurable: true, get: () => store })
  }
  Object.defineProperty(document, 'cookie', { configurable: true, get: () => '', set: () => {} })
  // A page that finds it would ask for it, and fail.
  delete Navigator.prototype.serviceWorker
})()
