// The shape of the API and broker clients that sign-in calls.
export interface ApiResponse {
  status: number
  data: unknown
}

export interface CallOptions {
  method?: string
  token?: string | null
  body?: unknown
  headers?: Record<string, string>
  deviceHeader?: boolean
}

export type Client = (path: string, options?: CallOptions) => Promise<ApiResponse>

export type Log = (event: string, meta?: Record<string, unknown>) => void
