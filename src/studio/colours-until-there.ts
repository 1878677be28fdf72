/** What a result has for its ground until its picture is there, or when that is gone: the same for the same run. */
export function genArtFor138(runId: string, surface: string): string {
  let hue = 0
  for (const sign of (runId || 'run').split('')) hue = (hue * 31 + sign.charCodeAt(0)) % 360
  const other = (hue + 47) % 360
  const layers = [
    `radial-gradient(120% 90% at 20% 10%, hsl(${hue} 70% 55% / 0.85), transparent 60%)`,
    `radial-gradient(100% 100% at 85% 90%, hsl(${other} 65% 45% / 0.8), transparent 55%)`,
    `linear-gradient(135deg, hsl(${hue} 45% 22%), hsl(${other} 50% 14%))`,
  ].join(',')
  const lines = ', repeating-linear-gradient(0deg, rgb(255 255 255 / 0.05) 0 1px, transparent 1px 3px)'
  return surface === 'video' ? layers + lines : layers
}

const grain = `<svg xmlns='http://www.w3.org/2000/svg' width='120' height='120'><filter id='n'><feTurbulence type='fractalNoise' baseFrequency='0.9' numOctaves='2'/></filter><rect width='120' height='120' filter='url(#n)' opacity='0.16'/></svg>`

/** Lies over the art as its first layer. */
export function genArtGrain138(): string {
  const address = grain.replace(/[<>#]/g, (sign) => encodeURIComponent(sign))
  return `url("data:image/svg+xml,${address}")`
}
