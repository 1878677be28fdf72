// Whoever opens an empty window writes into it what is to be looked at or printed, or opens a page that was made for that. No page that runs
// within bounds may: it gets a document instead, and what stands there is shown over the page, in a frame that leads nowhere.
;(() => {
  const [open, make] = [window.open, URL.createObjectURL]
  const pages = new Map()
  URL.createObjectURL = (made) => {
    const address = make.call(URL, made)
    if (/html/.test(made.type)) pages.set(address, made)
    return address
  }
  const withoutCalls = '<script>delete window.RTCPeerConnection; delete window.webkitRTCPeerConnection</' + 'script>'
  const printing = '<script>onload = () => { print(); parent.postMessage("printed", "*") }</' + 'script>'
  const sheet = (page) => {
    const written = document.implementation.createHTMLDocument('')
    const isThere = Promise.resolve(page?.text()).then((text) => text && written.write(text))
    const [frame, leave] = ['iframe', 'button'].map((name) => document.createElement(name))
    const remove = () => {
      frame.remove()
      leave.remove()
    }
    frame.setAttribute('sandbox', 'allow-scripts allow-modals')
    frame.style =
      'position: fixed; inset: 0; z-index: 2147483647; width: 100%; height: 100%; border: 0; background: #fff'
    leave.style = 'position: fixed; top: 8px; right: 24px; z-index: 2147483647; font: 20px sans-serif'
    leave.textContent = '✕'
    leave.onclick = remove
    let [timer, isPrinted, isLeft] = [0, false, false]
    // It is written piece by piece.
    const show = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        frame.srcdoc = `<!doctype html>${withoutCalls}${written.documentElement.outerHTML}${isPrinted ? printing : ''}`
        if (!frame.isConnected) document.documentElement.append(frame, leave)
      })
    }
    new MutationObserver(show).observe(written, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    })
    addEventListener('message', ({ source, data }) => {
      if (data === 'printed' && source === frame.contentWindow && isLeft) remove()
    })
    const hear = (name, work) => name === 'load' && isThere.then(() => setTimeout(work, 50))
    return {
      document: written,
      addEventListener: hear,
      set onload(work) {
        void hear('load', work)
      },
      focus() {},
      print() {
        isPrinted = true
        void isThere.then(show)
      },
      close() {
        isLeft = true
        if (!isPrinted) remove()
      },
      get closed() {
        return isLeft
      },
    }
  }
  window.open = (address, ...how) =>
    pages.has(`${address}`) || /^(?:about:blank)?$/.test(address ?? '')
      ? sheet(pages.get(`${address}`))
      : open.call(window, address, ...how)
})()
