import * as timers from 'node:timers'

// A page that shares its process has timers and kinds of its own, while the relay beside it is written for those of Node.js: it
// lets a timer go on unheeded, and recognises what a request failed of.
const { setTimeout, clearTimeout, setInterval, clearInterval, setImmediate, clearImmediate } = timers
Object.assign(globalThis, { setTimeout, clearTimeout, setInterval, clearInterval, setImmediate, clearImmediate })

const outside = setTimeout.constructor('return globalThis')() as typeof globalThis
const isOf = Function.prototype[Symbol.hasInstance]

for (const name of ['Error', 'TypeError', 'SyntaxError', 'RangeError', 'ArrayBuffer', 'Uint8Array'] as const) {
  const own = globalThis[name]
  const same = outside[name]
  if (own === same) continue
  Object.defineProperty(own, Symbol.hasInstance, {
    // Kinds made from these inherit it, and are only what they are.
    value(this: unknown, value: unknown) {
      return isOf.call(this as never, value) || (this === own && isOf.call(same, value))
    },
  })
}
