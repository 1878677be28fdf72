// At each of its calls, Playwright asks which lines have led there. To look up fifty of them in the sources takes longer than
// the call itself, and most calls come by a way that others have come before.
const { prepareStackTrace: lookUp } = Error
const known = new Map<string, string>()

function lookUpOnce(error: Error, calls: NodeJS.CallSite[]): string {
  if (calls[0]?.getFunctionName() !== 'captureRawStack') return lookUp!(error, calls)
  const way = calls.map((call) => `${call.getScriptNameOrSourceURL()} ${call.getPosition()}`).join()
  const found = known.get(way) ?? lookUp!(error, calls)
  known.set(way, found)
  return found
}

// Files may share their process.
if (lookUp && lookUp.name !== lookUpOnce.name) Error.prepareStackTrace = lookUpOnce
