import { Variant } from '@jellybrick/dbus-next'

import type { MenuItem } from '#shell/api.ts'

import type { Bus, Served } from './bus.ts'

export const MENU_PATH = '/MenuBar'
const MENU = 'com.canonical.dbusmenu'

/** The tray icon's menu, drawn by the panel. */
export function createTrayMenu(bus: Bus) {
  let items: MenuItem[] = []
  let revision = 1
  // A menu may change while it is open. Its items get new numbers then, so a late click can't hit another item.
  let firstId = 1

  const propertiesOf = (id: number): Record<string, Variant> => {
    if (id === 0) return { 'children-display': new Variant('s', 'submenu') }
    const item = items[id - firstId]
    if (!item) return {}
    if (item === 'separator') return { type: new Variant('s', 'separator') }
    return { label: new Variant('s', item.label), enabled: new Variant('b', item.enabled !== false) }
  }
  const ids = () => items.map((_, index) => firstId + index)
  const event = (id: number, kind: string) => {
    const item = items[id - firstId]
    if (kind === 'clicked' && item && item !== 'separator') item.click()
  }

  const methods: Served['methods'] = {
    GetLayout: {
      gives: 'u(ia{sv}av)',
      run: (parent: number) => {
        const children = parent === 0 ? ids() : []
        const nodes = children.map((id) => new Variant('(ia{sv}av)', [id, propertiesOf(id), []]))
        return [revision, [parent, propertiesOf(parent), nodes]]
      },
    },
    GetGroupProperties: {
      gives: 'a(ia{sv})',
      run: (asked: number[]) => [(asked.length > 0 ? asked : [0, ...ids()]).map((id) => [id, propertiesOf(id)])],
    },
    GetProperty: {
      gives: 'v',
      run: (id: number, name: string) => [propertiesOf(id)[name] ?? new Variant('s', '')],
    },
    Event: { run: event },
    EventGroup: {
      gives: 'ai',
      run: (events: [number, string][]) => {
        for (const [id, kind] of events) event(id, kind)
        return [[]]
      },
    },
    AboutToShow: { gives: 'b', run: () => [false] },
    AboutToShowGroup: { gives: 'aiai', run: () => [[], []] },
  }

  bus.serve(MENU_PATH, MENU, {
    properties: () => ({
      Version: new Variant('u', 3),
      Status: new Variant('s', 'normal'),
      TextDirection: new Variant('s', 'ltr'),
      IconThemePath: new Variant('as', []),
    }),
    methods,
  })

  return {
    set: (next: MenuItem[]) => {
      firstId += items.length
      items = next
      revision += 1
      bus.tell(MENU_PATH, MENU, 'LayoutUpdated', 'ui', revision, 0)
    },
  }
}
