/*
 * Exposes the bridge to the page as kivo, over the real transport.
 */
import * as transport from '#shell/inPage/transport.ts'

import { createKivoBridge } from './kivoBridge.ts'

transport.expose('kivo', createKivoBridge(transport))
