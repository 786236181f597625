// A real IMAP server and an SMTP server on free ports of this computer. Any user name works with the password "secret"; mail sent to
// <name>@… lands in the inbox of <name>.
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { SMTPServer, type SMTPServerOptions } from 'smtp-server'

export interface MailServer {
  imaps: number
  smtps: number
  /** The client trusts it when its process starts with NODE_EXTRA_CA_CERTS=caFile. */
  caFile: string
  sent: { from: string; to: string[]; raw: string }[]
  /** Puts a raw message into the inbox of this name; the server finds it at the next look. */
  deliver(name: string, raw: string, options?: { seen?: boolean }): void
  stop(): Promise<void>
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  await once(server, 'close')
  return port
}

function writeCertificate(folder: string): void {
  const names = ['-subj', '/CN=localhost', '-addext', 'subjectAltName=DNS:localhost,IP:127.0.0.1']
  const files = ['-keyout', join(folder, 'key.pem'), '-out', join(folder, 'cert.pem')]
  execFileSync('openssl', ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-days', '30', ...files, ...names], { stdio: 'ignore' })
}

const mailbox = (name: string) => `  mailbox ${name} {\n    special_use = \\${name}\n    auto = create\n  }`
function dovecotSettings(folder: string, imaps: number): string {
  const isRoot = process.getuid?.() === 0
  const user = isRoot ? 'nobody' : userInfo().username
  const group = isRoot ? 'nogroup' : execFileSync('id', ['-gn']).toString().trim()
  return `
base_dir = ${folder}/run
state_dir = ${folder}/state
log_path = ${folder}/log
protocols = imap
listen = 127.0.0.1
ssl = yes
ssl_cert = <${folder}/cert.pem
ssl_key = <${folder}/key.pem
mail_location = maildir:${folder}/mail/%u
first_valid_uid = 1
default_login_user = ${user}
default_internal_user = ${user}
default_internal_group = ${group}
service imap-login {
  chroot =
  inet_listener imap {
    port = 0
  }
  inet_listener imaps {
    port = ${imaps}
    ssl = yes
  }
}
service anvil {
  chroot =
}
passdb {
  driver = static
  args = password=secret
}
userdb {
  driver = static
  args = uid=${user} gid=${group} home=${folder}/mail/%u
}
namespace inbox {
  inbox = yes
  separator = /
${['Sent', 'Trash', 'Junk'].map(mailbox).join('\n')}
}
`
}

const answers = (port: number) =>
  new Promise<boolean>((done) => {
    const socket = connect(port, '127.0.0.1')
    socket.on('error', () => done(false))
    socket.on('connect', () => {
      socket.destroy()
      done(true)
    })
  })
async function startDovecot(folder: string, imaps: number) {
  writeFileSync(join(folder, 'dovecot.conf'), dovecotSettings(folder, imaps))
  const env = { ...process.env, PATH: `${process.env.PATH}:/usr/sbin` }
  const dovecot = spawn('dovecot', ['-F', '-c', join(folder, 'dovecot.conf')], { stdio: 'ignore', env })
  while (!(await answers(imaps))) {
    if (dovecot.exitCode !== null) throw new Error(`dovecot did not start: ${readFileSync(join(folder, 'log'), 'utf8')}`)
    await new Promise((done) => setTimeout(done, 50))
  }
  return dovecot
}

/** Null where no mail server is installed. */
export async function startMailServer(): Promise<MailServer | null> {
  if (spawnSync('which', ['dovecot']).status !== 0) return null
  const folder = mkdtempSync(join(tmpdir(), 'mail-'))
  // The server runs as "nobody" where we are root.
  const open = (path: string) => {
    mkdirSync(path, { recursive: true })
    if (process.getuid?.() === 0) chmodSync(path, 0o777)
  }
  for (const name of ['', 'run', 'state', 'mail']) open(join(folder, name))
  writeCertificate(folder)
  const [imaps, smtps] = [await freePort(), await freePort()]
  const dovecot = await startDovecot(folder, imaps)

  let count = 0
  function deliver(name: string, raw: string, { seen = false } = {}): void {
    const box = join(folder, 'mail', name)
    for (const sub of ['', 'tmp', 'new', 'cur']) open(join(box, sub))
    const id = `${Math.floor(Date.now() / 1000)}.M${++count}P${process.pid}.test`
    writeFileSync(join(box, 'tmp', id), raw, { mode: 0o666 })
    renameSync(join(box, 'tmp', id), seen ? join(box, 'cur', `${id}:2,S`) : join(box, 'new', id))
  }
  const sent: MailServer['sent'] = []
  const refuse = (message: string, responseCode: number) => Object.assign(new Error(message), { responseCode })
  const options: SMTPServerOptions = {
    secure: true,
    key: readFileSync(join(folder, 'key.pem')),
    cert: readFileSync(join(folder, 'cert.pem')),
    authMethods: ['PLAIN', 'LOGIN'],
    onAuth({ username, password }, _session, done) {
      if (password === 'secret') done(null, { user: username })
      else done(refuse('Invalid username or password', 535))
    },
    onRcptTo: ({ address }, _session, done) => done(address.startsWith('refused') ? refuse('No such user', 550) : null),
    onData(stream, { envelope }, done) {
      const parts: Buffer[] = []
      stream.on('data', (part) => parts.push(part))
      stream.on('end', () => {
        const raw = Buffer.concat(parts).toString()
        const to = envelope.rcptTo.map(({ address }) => address)
        sent.push({ from: envelope.mailFrom ? envelope.mailFrom.address : '', to, raw })
        for (const address of to) deliver(address.split('@')[0] ?? '', raw)
        done()
      })
    },
  }
  const smtp = new SMTPServer(options)
  smtp.on('error', () => {})
  await new Promise<void>((ready) => smtp.listen(smtps, '127.0.0.1', ready))
  return {
    imaps,
    smtps,
    caFile: join(folder, 'cert.pem'),
    sent,
    deliver,
    async stop() {
      smtp.close()
      dovecot.kill()
      await once(dovecot, 'exit')
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
