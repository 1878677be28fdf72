// In a page that stands in the frame of another document of ours: see page-around.js.
;(() => {
  const tellAround = (news) => parent.postMessage(news, '*')
  const given = window.name
  window.name = ''
  // Whoever reloads it here, or leads it on, would find what was stored before.
  if (!given.startsWith('vexora:')) {
    tellAround({ begins: location.search, at: location.hash })
    return window.stop()
  }
  let isNews = false
  const post = () => {
    if (isNews) tellAround({ stores: [...texts] })
    isNews = false
  }
  const texts = new Map(JSON.parse(given.slice(7)))
  // For page-storage.js, which comes next.
  window.keptAround = {
    texts,
    tell() {
      if (!isNews) setTimeout(post, 100)
      isNews = true
    },
  }
  addEventListener('pagehide', post)
  const watches = []
  const askPlace = (isWatched) => (tell, refuse, options) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => (data.coords ? tell(data) : refuse?.(data))
    parent.postMessage({ place: { isWatched, options } }, '*', [port2])
    return watches.push(port1)
  }
  const geolocation = {
    getCurrentPosition: (...given) => void askPlace(false)(...given),
    watchPosition: askPlace(true),
    clearWatch(id) {
      const port = watches[id - 1]
      if (!port) return
      port.onmessage = null
      port.postMessage('end')
    },
  }
  Object.defineProperty(navigator, 'geolocation', { value: geolocation })
  window.open = (address, target) => {
    tellAround({ address: new URL(address, document.baseURI).href, isApart: target !== '_self' })
    return null
  }
  const placeOf = (address) => {
    const { origin, pathname, searchParams } = new URL(address)
    searchParams.delete('within')
    return `${origin}${pathname}?${searchParams}`
  }
  addEventListener('click', (event) => {
    const link = event.target.closest?.('a[href], area[href]')
    if (!link || event.defaultPrevented || link.hasAttribute('download')) return
    const url = new URL(link.getAttribute('href'), document.baseURI)
    const isInPage = url.hash && placeOf(url) === placeOf(location)
    // The frame's own address says more than the link does.
    if (isInPage) link.setAttribute('href', url.hash)
    if (isInPage || !/^(?:https?|mailto|tel):$/.test(url.protocol)) return
    event.preventDefault()
    tellAround({ address: url.href, isApart: link.target === '_blank' })
  })
})()
