#pragma once
#include <any>

#include "lib/reflect/words.h"

struct ZentileRouterError {
  enum class Kind : uint8_t {
    Client,           // the router's caller made a mistake, or lacks an account at the provider
    ImpossibleOrder,  // the model can't do what the user ordered; the message tells the user why
    Download,
    UnsupportedModel,
    UnsupportedProviderAndModelForNewApi,
    InvalidInput,
    UnusablePrompt,  // too short or too long for the model; the message tells the user what to change
    Provider,
    ProviderBillingError,  // the balance of our account at fal is spent
  };
  Kind kind;
  std::string message;  // without the words that display() puts before it
  std::any cause = {};  // the error of a provider's client, unchanged

  // Returns the provider's error if it has the type E, such as error.provider_error<WorldLabsError>(), or null.
  template <class E>
  const E* provider_error() const {
    return std::any_cast<E>(&cause);
  }
  std::string display() const;
};

template <class T>
using RouterResult = Result<T, ZentileRouterError>;
