import { config } from 'rxjs';
import { publish } from '../../elements/bridge.ts';
import { ChatView } from '../conversation-view/chat-view.ts';
import { inputs, methods } from '../conversation-view/contract.ts';
import { inputs as infoInputs } from '../info-panel/contract.ts';
import { InfoPanel } from '../info-panel/panel.ts';
import { services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { inputs as suggestionInputs, SuggestionList } from '../suggestions/list.ts';
import { insertStyles } from './styles.ts';

const onError = log.failure('Uncaught chat component error');
config.onUnhandledError = onError;

insertStyles();
publish('ferrun-chat', inputs, (host, emit) => new ChatView(host, emit, services), onError, methods);
publish(
  'ferrun-chat-info',
  infoInputs,
  (host, emit, children) => new InfoPanel(host, emit, children),
  onError,
);
publish('ferrun-chat-suggestion', suggestionInputs, (host, emit) => new SuggestionList(host, emit), onError);
