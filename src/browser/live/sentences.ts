/** All that the user hears when a page doesn't open, from the workspace as from the chat. */
export const sentences = {
  notPublic: "That address can't be opened in the browser — use a public http(s) address.",
  whichSite: 'Which site should I open? Tell me the address and I will open it.',
  noPage: 'No live browser session — open a page first.',
  busy: 'The browser is busy — wait a moment and try again.',
  stopped: 'The page was closed before it had opened.',
  opening: 'Opening the browser…',
  renewing: 'Refreshing the view link…',
  nothingToRenew: 'No live browser session to reconnect — open a page first.',
  didYouMean: (address: string) => `That address didn't parse — did you mean ${address}?`,
  // An empty reason counts as none here, so the sentence never ends in a bare dash.
  refused: (reason: string) => `I won't open that address - ${reason || 'the safety gate refused it'}.`,
  // The full stop is taken off before the fallback is chosen, so a reason of blanks or a lone "."
  // also gets the fallback instead of empty brackets.
  didNotOpen: (why: string) =>
    `That page didn't open (${bare(why) || "That page didn't open"}). The browser is still showing the last page.`,
  actionsSpent: (used: number, cap: number) =>
    `Today's browser budget is almost used up (${used} of ${cap} actions). It resets at 03:00 — try again after that.`,
  // Seconds may come as a fraction: 412.6 is told as 413. The 600 is part of the sentence, while
  // `actionsSpent` gets its cap from the caller.
  secondsSpent: (seconds: number) =>
    `Today's free browser time is almost used up (${Math.round(seconds)} of 600 seconds). It resets at 03:00 — try again after that.`,
  pageFailed: (why: string) => `That page didn't open (${bare(why)}).`,
  couldNotOpen: (why: string) => `The browser could not open just now (${bare(why)}).`,
  navigationFailed: (why: string) => `That navigation didn't work (${bare(why)}).`,
  typed: 'Typed. You are driving — hand it back from the top bar when you’re done.',
  notTyped: 'Nothing was typed — no text field was focused on the page. Tap the field on the page first, then type.',
  mayBeSpent: " If today's browser time is spent, it resets at 03:00.",
  notChecked: " (I couldn't check how much time is left first.)",
  // The case is chosen by words in the error, in capitals or not. A match gives a fixed sentence
  // without the reason; any other error is quoted in brackets.
  notRenewed: (why: string) =>
    /cannot be re-viewed|browserless/i.test(why)
      ? 'The live picture link has expired — the browser itself is still open. Close and reopen to see it again.'
      : `The view link could not be refreshed (${bare(why)}). The session may have ended — close and reopen.`,
}

/** Inside brackets no full stop is wanted. */
function bare(why: string): string {
  // Trimming comes first, or a blank after the full stop would hide it from the pattern. One full
  // stop goes, no more: "Timed out. " becomes "Timed out", and "wait..." becomes "wait..".
  return why.trim().replace(/\.$/, '')
}
