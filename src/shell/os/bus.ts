/*
 * Wraps a D-Bus connection in a small set of functions for calling services, hearing signals and
 * offering objects. openBus settles on such a wrapper once the connection is up, or on null if an
 * error comes first. Outgoing method calls go through one helper, which hear and watch also use to
 * talk to the bus daemon itself. Incoming calls go through one handler, which finds its target in
 * the map that serve fills.
 */
import type { EventEmitter } from 'node:events'

import { Message, MessageType, sessionBus, systemBus, type MessageBus, type Variant } from '@jellybrick/dbus-next'

export interface Service {
  name: string
  path: string
  interface: string
}

export interface Served {
  properties: () => Record<string, Variant>
  /** Each answers values of the signature `gives`. */
  methods: Record<string, { gives?: string; run: (...values: never[]) => unknown[] | void }>
}

export interface Bus {
  call: (service: Service, method: string, signature?: string, ...values: unknown[]) => Promise<unknown[]>
  /** Listens to a signal of an interface, from any sender, once this resolves. */
  hear: (interfaceName: string, signal: string, listener: (values: unknown[]) => void) => Promise<void>
  /** Says at once, and then at every change, whether someone serves a name or would be started to do so. */
  watch: (name: string, listener: (served: boolean) => void) => Promise<void>
  claim: (name: string) => Promise<void>
  serve: (path: string, interfaceName: string, served: Served) => void
  tell: (path: string, interfaceName: string, signal: string, signature?: string, ...values: unknown[]) => void
  close: () => void
}

const DAEMON: Service = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}
const PROPERTIES = 'org.freedesktop.DBus.Properties'

/** A bus of this desktop, or null where there is none. */
export async function openBus(which: 'session' | 'system'): Promise<Bus | null> {
  const connection = which === 'session' ? sessionBus() : systemBus()
  return new Promise((opened) => {
    connection.on('connect', () => opened(overBus(connection)))
    // Without a listener, a bus that ends with its session would end the process.
    const errors: EventEmitter = connection
    // An error after the connection opened calls this again, but a settled promise ignores it.
    errors.on('error', () => opened(null))
  })
}

function overBus(connection: MessageBus): Bus {
  // Keyed by path and interface with a space between. Neither can contain a space, so two pairs
  // never share a key; serving the same pair again replaces the former entry.
  const served = new Map<string, Served>()

  const call: Bus['call'] = async ({ name, path, interface: of }, member, signature = '', ...body) => {
    const answer = await connection.call(
      new Message({ destination: name, path, interface: of, member, signature, body }),
    )
    return answer?.body ?? []
  }

  const hear: Bus['hear'] = async (of, signal, listener) => {
    connection.on('message', (message) => {
      const heard = message.type === MessageType.SIGNAL && message.interface === of && message.member === signal
      if (heard) listener(message.body)
    })
    // The daemon routes broadcast signals only to connections with a matching rule. The listener
    // above is attached first, so nothing that arrives right after the rule takes effect is
    // missed.
    await call(DAEMON, 'AddMatch', 's', `type='signal',interface='${of}',member='${signal}'`)
  }

  connection.addMethodHandler((message) => {
    // Calls to the Properties interface name the interface they mean as their first argument. For
    // others the list is empty, so `of` stays undefined and the message's own interface is looked
    // up.
    const [of, property] = message.interface === PROPERTIES ? message.body.map(String) : []
    const target = served.get(`${message.path} ${of ?? message.interface}`)
    // False tells the library that this handler gave no answer.
    if (!target) return false
    const answer = (signature = '', body: unknown[] = []) =>
      connection.send(Message.newMethodReturn(message, signature, body))

    if (of) {
      const values = target.properties()
      // Set has no branch and ends in false, so callers on the bus can read properties but not
      // change them.
      if (message.member === 'GetAll') answer('a{sv}', [values])
      else if (message.member === 'Get' && property && values[property]) answer('v', [values[property]])
      else return false
      return true
    }
    const method = target.methods[message.member]
    if (!method) return false
    answer(method.gives, method.run(...(message.body as never[])) ?? [])
    return true
  })

  return {
    call,
    hear,
    watch: async (name, listener) => {
      const [names] = await call(DAEMON, 'ListActivatableNames')
      const startable = Array.isArray(names) && names.includes(name)
      // Subscribed before the present owner is asked for, or a change between the two would be
      // missed. The signal carries the name, the old owner and the new one; an empty new owner
      // means that the name was given up. A startable name counts as served even then.
      await hear(DAEMON.interface, 'NameOwnerChanged', ([changed, , owner]) => {
        if (changed === name) listener(startable || owner !== '')
      })
      const [owned] = await call(DAEMON, 'NameHasOwner', 's', name)
      listener(startable || owned === true)
    },
    claim: async (name) => void (await connection.requestName(name)),
    serve: (path, of, what) => void served.set(`${path} ${of}`, what),
    tell: (path, of, signal, signature, ...values) =>
      connection.send(Message.newSignal(path, of, signal, signature, values)),
    close: () => connection.disconnect(),
  }
}
