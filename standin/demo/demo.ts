// What a feature contributes to the demo: records for the lived-in practice, and buttons that play the outside world.
import type { Scope } from '#standin/keyRecords.ts'
import type { Router } from '#standin/router.ts'
import type { SignalSocket } from '#standin/signal.ts'
import type { World } from '#standin/world.ts'

export interface DemoService {
  world: World
  router: Router
  signal: SignalSocket
}

export interface DemoField {
  name: string
  label: string
  /** A text field's initial value, or the choices of a select list. */
  value: string | { value: string; label: string }[]
}

export interface DemoAction {
  label: string
  fields?: DemoField[]
  /** Returns the sentence that the page shows afterwards. */
  run: (values: Record<string, string>) => string | Promise<string>
}

export interface Demo {
  /** The heading of the feature's card on the stand-in's page. */
  title: string
  /** Runs once, as soon as the demo practice has its line keys and its practice key. */
  seed?: () => unknown
  /** Further keys that `seed` waits for. */
  sealsTo?: Scope | Scope[]
  /** Like `links`, asked again each time the page is shown. */
  actions?: () => DemoAction[]
  /** Pages that the stand-in serves for someone outside, such as a client's phone. */
  links?: () => { label: string; href: string }[]
}
