import { kivoConfig } from '#main/core/kivoConfig.ts'

import { makeClient } from './makeClient.ts'

/** The sign-in broker. */
export const brokerClient = makeClient(process.env.KIVO_BROKER_URL ?? kivoConfig.brokerUrl, 'broker')
