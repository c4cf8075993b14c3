import type { ApiResponse } from './makeClient.ts'

export const succeeded = ({ status }: Pick<ApiResponse, 'status'>): boolean => status >= 200 && status < 300
