/** With what people take back what they have just said */
export const lead =
  /^(?:(?:no|nope|oh|ah|sorry|oops|ups|wait|actually|i said|nein|nee|ach|halt|entschuldigung|moment|perdón|perdona|non|pardon|désolée?|scusa|desculpa)(?:[\s,.!–—-]+|$))+/iu
/** "4471, no wait, 4417": nothing else stands between the two. */
export const isSlip = (between: string): boolean => {
  const said = between.replace(/^[\s,;.–—-]+/, '')
  return said !== '' && said.replace(lead, '') === ''
}
