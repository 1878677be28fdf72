// The PDF reader wants these, and Node.js 20 doesn't have them.
if (!('withResolvers' in Promise)) {
  Object.assign(Promise, {
    withResolvers() {
      const both = {}
      return Object.assign(both, {
        promise: new Promise((resolve, reject) => Object.assign(both, { resolve, reject })),
      })
    },
  })
}
if (!('transferToFixedLength' in ArrayBuffer.prototype)) {
  Object.assign(ArrayBuffer.prototype, {
    transferToFixedLength(this: ArrayBuffer, length = this.byteLength) {
      return this.slice(0, length)
    },
  })
}
