// Whoever opens an empty window writes into it what is to be looked at or printed. No page that runs within bounds may: it gets a document
// for that, and what stands there is shown over the page, in a frame that leads nowhere.
;(() => {
  const open = window.open
  const withoutCalls = '<script>delete window.RTCPeerConnection; delete window.webkitRTCPeerConnection</' + 'script>'
  const printing = '<script>onload = () => { print(); parent.postMessage("printed", "*") }</' + 'script>'
  const sheet = () => {
    const written = document.implementation.createHTMLDocument('')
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
    const hear = (name, work) => name === 'load' && setTimeout(work, 50)
    return {
      document: written,
      addEventListener: hear,
      set onload(work) {
        hear('load', work)
      },
      focus() {},
      print() {
        isPrinted = true
        show()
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
    /^(?:about:blank)?$/.test(address ?? '') ? sheet() : open.call(window, address, ...how)
})()
