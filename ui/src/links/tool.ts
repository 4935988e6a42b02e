export const layers = [() => import('./link-layer').then((module) => module.linkLayer)];
