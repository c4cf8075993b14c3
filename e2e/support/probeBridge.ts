/*
 * Gives the probe's pages the bare transport functions as "probe".
 */
import { expose, invoke, on, send } from '#shell/inPage/transport.ts'

expose('probe', { invoke, on, send })
