import { createCallClient } from './callClient.ts'
import { telnyxProvider } from './telnyxProvider.ts'

/** The page's one call client. The provider's SDK loads with the first login. */
export const telnyxBridge = createCallClient(telnyxProvider)
