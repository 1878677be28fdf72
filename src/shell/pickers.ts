const patience = 1500

const waiting = new WeakMap<HTMLInputElement, AbortController>()

/** Some phones' web views open no picker at all. Any sign of one ends the wait. */
export function watchPicker(input: HTMLInputElement, missing: () => void): void {
  waiting.get(input)?.abort()
  const wait = new AbortController()
  waiting.set(input, wait)
  const { signal } = wait
  const seen = () => wait.abort()
  for (const type of ['change', 'cancel']) input.addEventListener(type, seen, { signal })
  window.addEventListener('blur', seen, { signal })
  setTimeout(() => {
    if (signal.aborted) return
    wait.abort()
    // With a picker in front of it, the page has lost the keys.
    if (document.hasFocus()) missing()
  }, patience)
}
