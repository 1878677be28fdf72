// Before version 22.21 Node.js takes no notice of a proxy. Loaded into each program of the sandbox, this makes `fetch`
// and the modules http and https go through it.
import http from 'node:http'
import https from 'node:https'
import net from 'node:net'
import tls from 'node:tls'

const proxy = { host: '127.0.0.1', port: 3128 }
const isHere = (host) => !host || /^(?:localhost|127\..*|::1|\[::1\])$/.test(host)

function through(options, done) {
  const { host, port, servername = net.isIP(host) ? '' : host } = options
  const socket = net.connect(proxy)
  let answer = ''
  const fail = (error) => done(error ?? new Error(`connect ECONNREFUSED ${host}:${port}`))
  socket.once('error', fail)
  socket.write(`CONNECT ${host}:${port} HTTP/1.1\r\nHost: ${host}:${port}\r\n\r\n`)
  socket.on('readable', function read() {
    for (let piece = socket.read(1); piece; piece = socket.read(1)) {
      answer += piece.toString('latin1')
      if (!answer.endsWith('\r\n\r\n')) continue
      socket.off('readable', read).off('error', fail)
      if (!/^HTTP\/1.1 200/.test(answer)) return fail(new Error(answer.split('\r\n')[0].slice(13)))
      if (!options.isSecure) return done(null, socket)
      const secure = tls.connect({ ...options, socket, servername, host: undefined, port: undefined, path: undefined })
      secure.once('error', done).once('secureConnect', () => done(null, secure.off('error', done)))
      return
    }
  })
}

for (const [{ Agent }, isSecure] of [
  [http, false],
  [https, true],
]) {
  const direct = Agent.prototype.createConnection
  Agent.prototype.createConnection = function (options, done) {
    if (options.socketPath || isHere(options.host)) return direct.call(this, options, done)
    through({ ...options, isSecure }, done)
  }
}

// The class that `fetch` connects with can be had from nowhere else, and is there after the first use.
const dispatcher = Symbol.for('undici.globalDispatcher.1')
void new Request('http://localhost')
const { constructor: Dispatcher } = globalThis[dispatcher] ?? {}
if (Dispatcher) {
  const connect = ({ hostname, port, protocol, servername }, done) => {
    const isSecure = protocol === 'https:'
    const options = { host: hostname, port: Number(port) || (isSecure ? 443 : 80), isSecure }
    if (servername) options.servername = servername
    if (!isHere(hostname)) return through({ ...options, ALPNProtocols: ['http/1.1'] }, done)
    const socket = isSecure ? tls.connect(options) : net.connect(options)
    socket.once(isSecure ? 'secureConnect' : 'connect', () => done(null, socket)).once('error', done)
  }
  globalThis[dispatcher] = new Dispatcher({ connect })
}
