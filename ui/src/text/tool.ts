import type { Shortcut } from '../actions/action';
import { textKeys } from './text-keys';

export const layers = [() => import('./text-layer').then((module) => module.textLayer)];
export const shortcuts: Shortcut[] = textKeys;
