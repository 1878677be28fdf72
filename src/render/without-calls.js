// By a call a page could speak with anybody, and few browsers know how to forbid that. A frame that the page writes into itself has
// a window of its own, with all that was taken away here, so it begins with this as well.
;(function withoutCalls(isWithin) {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) delete window[name]
  // Nobody could hush it there while the user is in a call.
  if (isWithin) delete window.speechSynthesis
  // Android puts what its app can do into each frame of a page: with that, any address would be opened unasked.
  for (const name of Object.getOwnPropertyNames(window)) if (name.startsWith('Vexo')) delete window[name]
  // The page may put something else in the place of these later.
  const [Observer, own] = [MutationObserver, (method) => Function.prototype.call.bind(method)]
  const { getAttribute, setAttribute, attachShadow } = Element.prototype
  const [read, write] = [own(getAttribute), own(setAttribute)]
  const start = `<script>;(${withoutCalls})(true)</${'script'}>`
  const others = `iframe[srcdoc]:not([srcdoc^=${CSS.escape(start)}])`
  // An address may be a script as well, however "javascript:" is written there.
  const scripts = ':is(iframe:not([srcdoc]), frame)[src*=":"]:not([src^="http" i], [src="about:blank"])'
  // What stands in such a frame runs only after this.
  const watch = (root, find) => {
    const settle = () => {
      for (let frame = find(root, others); frame; frame = find(root, others))
        write(frame, 'srcdoc', start + read(frame, 'srcdoc'))
      for (let frame = find(root, scripts); frame; frame = find(root, scripts)) write(frame, 'src', 'about:blank')
    }
    new Observer(settle).observe(root, { subtree: true, childList: true, attributeFilter: ['srcdoc', 'src'] })
  }
  watch(document, own(Document.prototype.querySelector))
  const [hide, findHidden] = [own(attachShadow), own(DocumentFragment.prototype.querySelector)]
  Element.prototype.attachShadow = function (options) {
    const root = hide(this, options)
    watch(root, findHidden)
    return root
  }
})()
