import { event, request, type Unbuilt } from './kinds'

export const requests = {
  'updates-state': request<Unbuilt>(),
  'updates-check': request<Unbuilt>(),
  'updates-set-auto': request<Unbuilt>(),
  'updates-later': request<Unbuilt>(),
  'updates-install': request<Unbuilt>(),
  'updates-move': request<Unbuilt>(),
}

export const events = {
  'updates-state': event<unknown>(),
}
