import { expect, test } from 'vitest'
import { dashboardUrlFor } from './addresses.ts'

test.each([
  ['https://api.cloud.test', 'https://app.cloud.test/dashboard'],
  ['https://API.cloud.test:8443/v1', 'https://app.cloud.test:8443/dashboard'],
  ['https://cloud.test:443', 'https://cloud.test/dashboard'],
  ['https://dev.cloud.test:4000', 'https://dev.cloud.test:5173/dashboard'],
  ['https://localhost:8080', 'http://localhost:5173/dashboard'],
  ['http://127.0.0.1:4000', 'http://127.0.0.1:5173/dashboard'],
  ['api.cloud.test', 'https://app.tallvine.example/dashboard'],
])('the dashboard of %s is %s', (api, dashboard) => expect(dashboardUrlFor(api)).toBe(dashboard))
