// A page without an origin of its own may keep nothing, and even asking for `localStorage` fails. Most small apps would
// stop there, so this stands in for it until the page is left.
;(() => {
  try {
    localStorage.length
    return
  } catch {
    // As expected.
  }

  const newStore = () => {
    const texts = new Map()
    const methods = {
      getItem: (key) => texts.get(String(key)) ?? null,
      setItem: (key, text) => void texts.set(String(key), String(text)),
      removeItem: (key) => void texts.delete(String(key)),
      clear: () => texts.clear(),
      key: (index) => [...texts.keys()][index] ?? null,
    }
    const own = (key) => (key === 'length' ? texts.size : Object.hasOwn(methods, key) ? methods[key] : undefined)
    return new Proxy(
      {},
      {
        get: (_, key) => own(key) ?? texts.get(key),
        set: (_, key, text) => Boolean(texts.set(key, String(text))),
        has: (_, key) => own(key) !== undefined || texts.has(key),
        deleteProperty: (_, key) => texts.delete(key) || true,
        ownKeys: () => [...texts.keys()],
        getOwnPropertyDescriptor: (_, key) =>
          texts.has(key) ? { value: texts.get(key), writable: true, enumerable: true, configurable: true } : undefined,
      },
    )
  }

  for (const name of ['localStorage', 'sessionStorage']) {
    const store = newStore()
    Object.defineProperty(window, name, { configurable: true, get: () => store })
  }
  Object.defineProperty(document, 'cookie', { configurable: true, get: () => '', set: () => {} })
  // A page that finds it would ask for it, and fail.
  delete Navigator.prototype.serviceWorker
})()
