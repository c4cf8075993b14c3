import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { WebSocket } from 'ws'

import type { DeskOperations } from '#e2e/support/desk.ts'
import { onPortal, PASSWORD } from '#e2e/support/portal.ts'
import { remoteOf } from '#e2e/support/remote.ts'
import type { Service } from '#e2e/support/steps.ts'
import { startOwnSession } from '#shell/os/ownSession.ts'
import { startStandin } from '#standin/standin.ts'

const PAGE = 'https://kivo.invalid/index.html'

export interface StartedKivo {
  process: ChildProcess
  /** Runs a script in the main window's page as soon as there is one, and waits for what it promises. */
  inPage: <T>(script: string) => Promise<T>
  /** In the main window's page. */
  collectGarbage: () => Promise<void>
  end: () => Promise<void>
}

/** A computer with a keychain and a service of its own, where someone has signed in before. */
export async function withSignedIn<T>(
  work: (start: () => StartedKivo, folder: string, service: Service) => Promise<T>,
): Promise<T> {
  execFileSync(process.execPath, ['tools/build.js', '-main'])
  const folder = mkdtempSync(join(tmpdir(), 'kivo-bench-'))
  const [session, service] = await Promise.all([startOwnSession({ keychain: true, home: folder }), startStandin()])
  const environment = {
    ...process.env,
    ...session.env,
    ...service.environment,
    XDG_CONFIG_HOME: folder,
    BUILD_KIVO_AUTH_URL: `${service.origin.replace('http:', 'https:')}/portal/`,
    // Node would read all certificates of the world before its first line; no one's desktop asks that of it.
    NODE_EXTRA_CA_CERTS: undefined,
  }
  try {
    await signIn(startKivo(environment))
    return await work(() => startKivo(environment), folder, service)
  } finally {
    await Promise.all([session.stop(), service.stop()])
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

function startKivo(env: NodeJS.ProcessEnv): StartedKivo {
  const child = spawn(process.execPath, ['dist/e2e/application.cjs'], {
    env,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    serialization: 'advanced',
  })
  const started = once(child, 'message')
  const portFile = join(env.XDG_CONFIG_HOME ?? '', 'Kivo/browser/DevToolsActivePort')
  return {
    process: child,
    inPage: (script) => runInPage(portFile, script),
    collectGarbage: async () => {
      const socket = new WebSocket((await addressOfPage(portFile)) ?? '')
      await once(socket, 'open')
      socket.send(JSON.stringify({ id: 1, method: 'HeapProfiler.collectGarbage' }))
      await once(socket, 'message')
      socket.close()
    },
    end: async () => {
      await started
      child.disconnect()
      await once(child, 'exit')
    },
  }
}

async function signIn({ process: child, inPage, end }: StartedKivo): Promise<void> {
  await once(child, 'message')
  await inPage('kivo.auth.startFlow()')
  const { opened } = await remoteOf<DeskOperations>(child).recorded()
  await onPortal(opened[0] ?? '', { email: 'dana@example.com', password: PASSWORD, practice: 'willow' })
  while ((await inPage('kivo.auth.getFlowStatus().then(({ status }) => status)')) !== 'authorized') await wait(50)
  await end()
}

/** As light as can be, because a start is being timed: the test tools' own client would slow it down. */
async function runInPage<T>(portFile: string, expression: string): Promise<T> {
  for (;;) {
    const address = await addressOfPage(portFile).catch(() => undefined)
    if (!address) {
      await wait(2)
      continue
    }
    const socket = new WebSocket(address)
    await once(socket, 'open')
    // The list names the page's address while the window still shows the document before it.
    const hasCome = await evaluate<boolean>(socket, `location.href.startsWith('${PAGE}')`)
    const answer = hasCome?.value ? await evaluate<T>(socket, expression) : null
    socket.close()
    if (answer) return answer.value
  }
}

/** Null if the document went away meanwhile. */
async function evaluate<T>(socket: WebSocket, expression: string): Promise<{ value: T } | null> {
  const params = { expression, awaitPromise: true, returnByValue: true }
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
  const [answer] = (await Promise.race([once(socket, 'message'), once(socket, 'close')])) as [Buffer | number]
  if (typeof answer === 'number') return null
  const { result } = JSON.parse(answer.toString()) as { result?: { result: { value: T }; exceptionDetails?: object } }
  if (result?.exceptionDetails) throw new Error(JSON.stringify(result.exceptionDetails))
  return result?.result ?? null
}

async function addressOfPage(portFile: string): Promise<string | undefined> {
  const [port] = readFileSync(portFile, 'utf8').split('\n')
  const answer = await fetch(`http://127.0.0.1:${port}/json/list`)
  const pages = (await answer.json()) as { url: string; webSocketDebuggerUrl: string }[]
  return pages.find(({ url }) => url.startsWith(PAGE))?.webSocketDebuggerUrl
}
