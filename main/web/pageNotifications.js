// Stands in for the notifications of the browser, which refuses them to every site. `tell` is given.
const ask = (what, more) => tell({ notify: what, ...more }).catch(() => null)
/** Known to the core alone, and asked for again when the page is looked at. */
let state = 'default'
const learn = async () => {
  state = (await ask('state')) === true ? 'granted' : 'denied'
  return state
}
learn()
addEventListener('focus', learn)
const text = (value) => (value === undefined || value === null ? '' : String(value))

class Notification extends EventTarget {
  static get permission() {
    return state
  }
  static get maxActions() {
    return 0
  }
  static async requestPermission(done) {
    const answer = await learn()
    if (typeof done === 'function') done(answer)
    return answer
  }
  constructor(title, { body, tag, data = null } = {}) {
    super()
    this.onclick = this.onshow = this.onerror = this.onclose = null
    Object.assign(this, { title: text(title), body: text(body), tag: text(tag), data })
    const happen = (type) => {
      const event = new Event(type)
      this.dispatchEvent(event)
      if (typeof this[`on${type}`] === 'function') this[`on${type}`](event)
    }
    ask('show', { title: this.title, body: this.body }).then((answer) => {
      if (answer === null) return happen('error')
      if (answer === true) happen('click')
      happen('close')
    })
    setTimeout(() => state === 'granted' && happen('show'))
  }
  close() {}
}
Object.defineProperty(globalThis, 'Notification', { value: Notification, configurable: true, writable: true })
if (globalThis.ServiceWorkerRegistration)
  ServiceWorkerRegistration.prototype.showNotification = async (title, options) => void new Notification(title, options)
